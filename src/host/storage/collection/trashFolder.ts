import { mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { createSerialQueue } from '@/common/async';
import { sweptElsewhere } from '@/common/bridge/mediaGcApi';
import { isContentHash } from '@/common/contentHash';
import { isRecord } from '@/common/isRecord';
import { isMediaFolder } from '@/common/mediaFolders';
import { isPlainFileName } from '../fileNames';
import type { MediaPlaces } from '../mediaReferences';
import { comparablePath } from '../paths';
import { writeTextFile } from '../textFiles';
import { examine, hasCode, readJson, whenMissing } from './files';

/** The trash of a storage root: a folder for each sweep, with its manifest and its files under their entry paths. */

type Places = Pick<MediaPlaces, 'rootPath' | 'cacheDir'>;

export interface TrashEntry {
  /** "images/a.png"; "cache/a.png" for a file of the asset cache. */
  rel: string;
  size: number;
  mtime: number;
}

export interface TrashBatch {
  batch: string;
  dir: string;
  createdAt: number;
  bytes: number;
  installId?: string;
  /** As the file has them: anybody may have written it. */
  entries: (Partial<TrashEntry> | null)[];
}

const lockLifetimeMs = 30 * 60_000;

export const trashOf = (rootPath: string) => join(rootPath, '.trash');
const manifestOf = (batchDir: string) => join(batchDir, 'manifest.json');
const keepListOf = (rootPath: string) => join(rootPath, '.media-keep.json');

export const totalSize = (files: readonly { size: number }[]) =>
  files.reduce((sum, { size }) => sum + size, 0);

/** Where an entry came from; nothing for a path that leads anywhere but to a file of a media folder. */
export function homeOf(rel: unknown, { rootPath, cacheDir }: Places): string | undefined {
  const [folder, name = '', ...more] = typeof rel === 'string' ? rel.split('/') : [];
  if (more.length > 0 || !isPlainFileName(name)) return undefined;
  if (folder === 'cache') return join(cacheDir, name);
  return isMediaFolder(folder) ? join(rootPath, folder, name) : undefined;
}

export function entryPathOf(path: string, places: Places): string | undefined {
  const forms = [basename(dirname(path)), 'cache'].map(folder => `${folder}/${basename(path)}`);
  return forms.find(rel => comparablePath(homeOf(rel, places) ?? '') === comparablePath(path));
}

const listings = new Map<string, Promise<Map<string, string>>>();
/** Where many files are missing, all are asked for at once. */
const listingLifetimeMs = 2000;

export const forgetListing = (rootPath: string) => void listings.delete(rootPath);

/** Every file of a trash by its entry path; one that is named after its hash also without the extension. */
function listTrashedFiles(rootPath: string): Promise<Map<string, string>> {
  const known = listings.get(rootPath);
  if (known) return known;
  const listing = readdir(trashOf(rootPath), { recursive: true })
    .catch(() => [])
    .then(paths => {
      const files = new Map<string, string>();
      for (const path of paths) {
        const [folder, name = ''] = path.split(sep).slice(1);
        const hash = name.replace(/\.\w+$/, '');
        files.set(`${folder}/${name}`, join(trashOf(rootPath), path));
        if (isContentHash(hash)) files.set(`${folder}/${hash}`, join(trashOf(rootPath), path));
      }
      return files;
    });
  listings.set(rootPath, listing);
  setTimeout(forgetListing, listingLifetimeMs, rootPath).unref();
  return listing;
}

/** A path that ends with a content hash stands for that file with any extension. */
export async function findTrashedCopy(
  path: string,
  rootPath: string,
  cacheDir: string,
): Promise<string | undefined> {
  const rel = rootPath && entryPathOf(path, { rootPath, cacheDir });
  return rel ? (await listTrashedFiles(rootPath)).get(rel) : undefined;
}

export function writeManifest(
  batchDir: string,
  createdAt: number,
  installId: string,
  entries: readonly TrashEntry[],
): Promise<unknown> {
  const manifest = { schemaVersion: 1, createdAt, totalBytes: totalSize(entries), installId, entries };
  return writeTextFile(manifestOf(batchDir), JSON.stringify(manifest));
}

/** The newest first. A folder without a manifest of ours is nobody's to touch. */
export async function listTrashBatches(rootPath: string): Promise<TrashBatch[]> {
  const batches: TrashBatch[] = [];
  for (const entry of await readdir(trashOf(rootPath), { withFileTypes: true }).catch(() => [])) {
    const dir = join(trashOf(rootPath), entry.name);
    const manifest = entry.isDirectory() && (await readJson(manifestOf(dir)).catch(() => undefined));
    if (!isRecord(manifest) || manifest.schemaVersion !== 1 || !Array.isArray(manifest.entries)) continue;
    const { installId, entries } = manifest;
    batches.push({
      batch: entry.name,
      dir,
      entries,
      createdAt: Number(manifest.createdAt) || 0,
      bytes: Number(manifest.totalBytes) || 0,
      installId: installId === undefined || typeof installId === 'string' ? installId : '?',
    });
  }
  return batches.sort((one, other) => other.createdAt - one.createdAt);
}

/** Files that came back from the trash, and aren't offered again until something has named them. Fails if unreadable. */
export async function readKeepList(rootPath: string): Promise<string[]> {
  const list = (await readJson(keepListOf(rootPath)).catch(whenMissing)) ?? [];
  if (!Array.isArray(list)) throw new Error('it is no list');
  return list;
}

const keepListTurns = createSerialQueue();

/** Answers the list as it is then. */
export function changeKeepList(
  rootPath: string,
  change: (list: readonly string[]) => readonly string[],
): Promise<readonly string[]> {
  return keepListTurns(rootPath, async () => {
    const list = await readKeepList(rootPath);
    const changed = [...new Set(change(list))];
    if (changed.length !== list.length) await writeTextFile(keepListOf(rootPath), JSON.stringify(changed));
    return changed;
  });
}

/** Keeps other processes on the same root out while `work` runs. The lock of one that died is replaced. */
export async function withSweepLock<Result>(
  rootPath: string,
  now: number,
  work: () => Promise<Result>,
): Promise<Result> {
  const lock = join(trashOf(rootPath), 'sweep.lock');
  const take = () =>
    writeFile(lock, JSON.stringify({ pid: process.pid, at: now }), { flag: 'wx' }).then(
      () => true,
      error => (hasCode(error, 'EEXIST') ? false : Promise.reject(error)),
    );
  await mkdir(trashOf(rootPath), { recursive: true });
  if (!(await take())) {
    const held = await readJson(lock).catch(() => undefined);
    const since = (isRecord(held) && Number(held.at)) || (await examine(lock))?.mtimeMs || 0;
    const isStale = now - since >= lockLifetimeMs;
    if (!isStale || !(await rm(lock, { force: true }).then(take))) throw new Error(sweptElsewhere);
  }
  return work().finally(() => rm(lock, { force: true }).catch(() => {}));
}
