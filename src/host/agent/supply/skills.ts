/*
 * Mirrors the server's skills into `tavrel/skills/remote` under the home. `syncSkills` builds a
 * complete new folder beside the current one, copying unchanged skills and downloading the others,
 * and then swaps the two by renaming. The `manifest.json` inside holds the etag and versions that
 * the next sync compares against, so it has to move together with the files it describes.
 * `remote.old` is the fallback until the new folder stands, both on an error and when a later sync
 * finds no `remote`.
 */
import { createHash } from 'node:crypto';
import { cp, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { z } from 'zod';
import { errorMessage, failedAt } from '@/common/errors';
import { pathExists } from '@/host/pathExists';
import { checkAddress } from '../../http/downloadArtifact';
import { requestWithRedirects } from '../../http/requestWithRedirects';
import { renamePatiently } from '../../storage/replaceFile';
import { StrayEntry, unpackRelease } from '../../update/archive';
import { distributionAddress } from './distribution';
import { type SyncOptions, type SyncOutcome, syncList } from './publishedList';

const coverExtension = z.enum(['png', 'jpg', 'webp']);

/**
 * Shared by published entries and the local manifest. A name has at most 1 + 63 = 64 characters
 * and can't hold a dot or a slash, so `join(root, name)` stays directly below the root and can't
 * meet `.covers`, `manifest.json` or another skill's `.zip`.
 */
const facts = {
  /** The skill's name, which its folder has too. */
  name: z.string().regex(/^[a-z0-9][\w-]{0,63}$/i),
  version: z.int().nonnegative(),
  kind: z.enum(['inline', 'package']),
  displayName: z.string().optional(),
  featured: z.boolean().optional(),
  featuredOrder: z.number().optional(),
};

/**
 * The payload has to fit the kind: `inline` needs `content`, and `package` needs the archive's
 * address and hash.
 */
const skillEntry = z
  .object({
    ...facts,
    content: z.string().optional(),
    package: z.object({ url: z.url(), sha256: z.string().regex(/^[0-9a-f]{64}$/) }).optional(),
    cover: z.object({ url: z.url(), ext: coverExtension }).optional(),
  })
  .refine(entry => (entry.kind === 'inline' ? entry.content : entry.package) !== undefined);

/**
 * Turns a malformed optional value into undefined, so that one bad display field in the local
 * manifest doesn't cost the whole skill.
 */
const lenient = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);

const localSkill = z.object({
  ...facts,
  displayName: lenient(z.string()),
  featured: lenient(z.boolean()),
  featuredOrder: lenient(z.number()),
  coverExt: lenient(coverExtension),
});

export type SkillEntry = z.infer<typeof skillEntry>;
export type LocalSkill = z.infer<typeof localSkill>;

/**
 * Strict, unlike the local manifest: one bad entry rejects the whole answer, and the skills
 * already here stay.
 */
const answer = z.object({ etag: z.string().min(1), skills: z.array(skillEntry) });

export interface LocalSkills {
  etag: string;
  skills: LocalSkill[];
}

export async function readLocalSkillsManifest(path: string): Promise<LocalSkills | null> {
  const schema = z.object({ etag: z.string(), skills: z.array(z.unknown()) });
  const manifest = schema.safeParse(
    await readFile(path, 'utf8')
      .then(JSON.parse)
      .catch(() => undefined),
  );
  if (!manifest.success) return null;
  // Entries that don't parse are dropped one by one; `planSkillSync` then finds no match for them,
  // and a published skill of that name is loaded afresh.
  const skills = manifest.data.skills.flatMap(value => localSkill.safeParse(value).data ?? []);
  return { etag: manifest.data.etag, skills };
}

/** Parts the skills into those that are here already, and those that have to be loaded. */
export function planSkillSync(entries: readonly SkillEntry[], local: readonly LocalSkill[]) {
  const known = new Map(local.map(skill => [skill.name, skill]));
  // Versions are compared for equality, so a lower published version is loaded as well. With
  // version 3 and a `png` cover here, an entry of version 3 with a `webp` cover has to be fetched.
  const isKept = ({ name, version, cover }: SkillEntry) => {
    const skill = known.get(name);
    return skill?.version === version && skill.coverExt === cover?.ext;
  };
  const names = new Set(entries.map(({ name }) => name));
  return {
    keep: entries.filter(isKept).map(({ name }) => name),
    fetch: entries.filter(entry => !isKept(entry)),
    drop: local.flatMap(({ name }) => (names.has(name) ? [] : name)),
  };
}

async function download(url: string): Promise<Buffer> {
  const idleTimeout = { ms: 30_000, message: '服务器没有响应' };
  const { response } = await requestWithRedirects(url, { checkAddress, idleTimeout });
  const bytes = await buffer(response);
  if (response.statusCode !== 200) throw new Error(`HTTP ${response.statusCode}`);
  return bytes;
}

async function installSkillPackage({ name, package: archive }: SkillEntry, folder: string): Promise<void> {
  if (!archive) throw new Error(`技能 ${name} 的 kind 是 package 但缺少 package 字段`);
  const bytes = await download(archive.url);
  // Compared before anything is written, so an archive with another hash doesn't reach
  // `unpackRelease`.
  const actual = createHash('sha256').update(bytes).digest('hex');
  if (actual !== archive.sha256)
    throw new Error(`技能 ${name} 的技能包 SHA-256 校验不符（期望 ${archive.sha256}，实际 ${actual}）`);
  // The archive lies beside the skill's folder, not in it, and is removed whether or not unpacking
  // works.
  const file = `${folder}.zip`;
  await writeFile(file, bytes);
  try {
    await unpackRelease(file, folder);
  } catch (error) {
    throw error instanceof StrayEntry
      ? new Error(`技能 ${name} 的技能包内含非法路径：${error.entry}`)
      : error;
  } finally {
    await rm(file, { force: true });
  }
}

const coverOf = (root: string, name: string, extension: string) =>
  join(root, '.covers', `${name}.${extension}`);

async function installSkill(entry: SkillEntry, root: string): Promise<void> {
  const { name, kind, content, cover } = entry;
  const folder = join(root, name);
  await mkdir(folder, { recursive: true });
  if (kind === 'package') await installSkillPackage(entry, folder);
  else if (content === undefined) throw new Error(`技能 ${name} 的 kind 是 inline 但缺少 content`);
  else await writeFile(join(folder, 'SKILL.md'), content);
  if (!cover) return;
  const picture = coverOf(root, name, cover.ext);
  await mkdir(dirname(picture), { recursive: true });
  await writeFile(picture, await download(cover.url));
}

/** Answers whether all of it was still there. */
async function copyKeptSkill(from: string, to: string, { name, coverExt }: LocalSkill): Promise<boolean> {
  try {
    await cp(join(from, name), join(to, name), { recursive: true, errorOnExist: true });
    if (coverExt) await cp(coverOf(from, name, coverExt), coverOf(to, name, coverExt));
    return true;
  } catch {
    // Removes a partial copy, so that `installSkill` doesn't write on top of leftovers.
    await rm(join(to, name), { recursive: true, force: true });
    return false;
  }
}

/** Mirrors the published skills. Readers see the old set or the new one, whole. */
export async function syncSkills({ homeDir, baseUrl, appVersion, log }: SyncOptions): Promise<SyncOutcome> {
  const folder = join(homeDir, 'tavrel', 'skills', 'remote');
  const old = join(dirname(folder), 'remote.old');
  // A host that ended between the two renames below has left it there.
  if (!(await pathExists(folder))) await renamePatiently(old, folder).catch(() => {});
  // Read after the recovery above; otherwise a folder that was just put back would count as
  // missing, and its etag and versions would go unused.
  const local = await readLocalSkillsManifest(join(folder, 'manifest.json'));
  const url = distributionAddress(baseUrl, '/api/qel/skills', { appVersion });
  return syncList('skills', { url, etag: local?.etag, schema: answer, log }, async ({ etag, skills }) => {
    // A sibling of `remote`, so that the swap can be a rename instead of a copy.
    const made = join(dirname(folder), `remote.tmp-${Date.now()}-${process.pid}`);
    try {
      await mkdir(made, { recursive: true });
      // Skills that are no longer published need no deletion: they are simply not copied into the
      // new folder.
      const { keep } = planSkillSync(skills, local?.skills ?? []);
      const kept = new Set(keep);
      for (const entry of skills) {
        const known = kept.has(entry.name) && local?.skills.find(({ name }) => name === entry.name);
        // A skill whose files were deleted by hand is loaded again.
        if (!known || !(await copyKeptSkill(folder, made, known))) await installSkill(entry, made);
      }
      // `coverExt` takes the place of the cover's address because `planSkillSync` compares it and
      // `copyKeptSkill` needs it to find the picture. The content and the archive's data are left
      // out, as the files themselves are in the folder.
      const manifest = {
        schemaVersion: 1,
        etag,
        syncedAt: new Date().toISOString(),
        skills: skills.map(({ content: _text, package: _archive, cover, ...told }) => ({
          ...told,
          coverExt: cover?.ext,
        })),
      };
      await writeFile(join(made, 'manifest.json'), JSON.stringify(manifest, null, 2));

      if (await pathExists(folder)) {
        // A rename can't replace a folder that has content, so a leftover `remote.old` has to go
        // first.
        await rm(old, { recursive: true, force: true });
        await renamePatiently(folder, old);
      }
      await renamePatiently(made, folder);
    } catch (error) {
      const reason = errorMessage(error);
      // This holds when the swap stopped between the two renames: the current set was moved away
      // and the new one never arrived, so the old one goes back. If even that fails, the message
      // carries both reasons.
      if ((await pathExists(old)) && !(await pathExists(folder)))
        await renamePatiently(old, folder).catch(rollback => {
          throw failedAt(`${reason}；回滚 remote.old 也失败`, rollback);
        });
      // A failure to tidy up is ignored, so that the original error is the one `syncList` reports.
      await rm(made, { recursive: true, force: true }).catch(() => {});
      throw error;
    }
    // The new set is already in place, so a failure here is just logged; if it were thrown,
    // `syncList` would report the sync as failed.
    await rm(old, { recursive: true, force: true }).catch(error =>
      log(
        `skills 同步：remote.old 清理失败（不影响本次已生效的新内容，下次同步会重试清理）：${errorMessage(error)}`,
      ),
    );
  });
}
