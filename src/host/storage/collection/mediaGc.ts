/*
 * Moves media that nothing names into a trash, from which they can be restored or purged. A plan
 * gathers references from projects, conversations, browsers and former roots, picks the unused
 * files and stores them under a token. A sweep spends that token, gathers the references anew and
 * moves only files that are still unused and unchanged. Both, like restoring and purging, first
 * pass the same guards, which refuse when another installation or an absent disk could hide a
 * reference. These steps share one queue, so none sees the disk in the middle of another.
 */
import { randomBytes } from 'node:crypto';
import { basename, join } from 'node:path';
import { createSerialQueue } from '@/common/async';
import type { MediaGcPlanResult, MediaTrashBatch } from '@/common/bridge/mediaGcApi';
import { createLog } from '@/common/log';
import { diskAwayMessage, noRootMessage } from '@/common/rootProblems';
import { removeLeftovers } from '../leftovers';
import type { MediaPlaces } from '../mediaReferences';
import { isInsideFolder } from '../paths';
import type { RootPresence } from '../rootPresence';
import { type GcCandidate, isUnchanged, scanCandidateFiles, withSidecars } from './candidates';
import { createPageReferences } from './pageReferences';
import { namedBy, scanFormerRoot, scanReferenceFolder } from './references';
import {
  findProfilesSharingRoot,
  isICloudSyncedPath,
  listOtherInstalls,
  writeInstallRecord,
} from './sharedRoot';
import { moveToTrash, purgeBatches, recallFile, restoreBatches } from './trashActions';
import {
  changeKeepList,
  entryPathOf,
  homeOf,
  listTrashBatches,
  readKeepList,
  type TrashBatch,
  totalSize,
  withSweepLock,
} from './trashFolder';

const log = createLog('media-gc');

const planLifetimeMs = 10 * 60_000;

interface MediaGcOptions {
  places(): MediaPlaces;
  presenceOf(root: string): Promise<RootPresence>;
  paths: { userData: string; documents: string; browserProfile: string };
  /** Whether pages run in the studio's own window, and not in the user's browsers. */
  hasWindow: boolean;
  getInstallId(): Promise<string>;
  version: string;
  now?(): number;
}

/**
 * The root ties the plan to the folder it was made for. The references serve a sweep that brings
 * none of its own.
 */
interface StoredGcPlan {
  files: GcCandidate[];
  createdAt: number;
  rootPath: string;
  refs: unknown[];
}

/**
 * A batch without an id counts as this installation's own.
 */
const isForeign = (batch: TrashBatch, ownId: string) =>
  batch.installId !== undefined && batch.installId !== ownId;

/** Moves media that nothing names into a trash. Its first rule: do nothing unless every reference can be seen. */
export function createMediaGc(options: MediaGcOptions) {
  const { places, presenceOf, paths, getInstallId, version, hasWindow, now = Date.now } = options;
  const pages = createPageReferences({ paths, hasWindow, now });
  const plans = new Map<string, StoredGcPlan>();
  const queue = createSerialQueue<'gc'>();
  /** Each step sees the disk as the last one left it, and keeps the root with which it began. */
  const inTurn =
    <Args extends unknown[], Result>(step: (at: MediaPlaces, ...args: Args) => Promise<Result>) =>
    (...args: Args) =>
      queue('gc', () => step(places(), ...args));

  // A failed read doesn't throw here. It leaves no usable id, for which `refusalFor` then refuses.
  const ownId = () =>
    getInstallId().catch(error => {
      log.error('installId 读取失败，回收停用:', error);
      return '';
    });

  // A root whose disk isn't there gets no record, and a failed write is only logged.
  async function touchInstallRecord({ rootPath } = places()): Promise<void> {
    const id = await ownId();
    if (rootPath && id && (await presenceOf(rootPath)) === 'there')
      await writeInstallRecord(rootPath, id, version, now()).catch(error => log.warn('登记失败:', error));
  }

  // Gives the text of the first reason against collecting, or undefined when there is none.
  // Failures while looking for other installations aren't caught, so they stop the step as well.
  async function refusalFor({ rootPath }: MediaPlaces): Promise<string | undefined> {
    if (!rootPath) return noRootMessage;
    if ((await presenceOf(rootPath)) !== 'there') return diskAwayMessage(rootPath);
    if (isICloudSyncedPath(rootPath))
      return '存储路径由 iCloud 同步，其他设备可能还在使用这些素材。请先换到不同步的文件夹。';
    const id = await ownId();
    if (!id) return '无法识别本机的安装，请重启后再试。';
    const installs = await listOtherInstalls(rootPath, id, now());
    const others = [
      ...installs.map(({ computer }) => computer),
      ...(await findProfilesSharingRoot(rootPath, paths)),
    ];
    if (others.length > 0)
      return [
        `存储路径还被另一个 Tavrel（${others.join('、')}）使用，无法确认哪些素材不再需要。请为本机选择独立的文件夹。`,
        installs.length > 0 &&
          `如果不再从那里使用它，请删除 ${installs.map(({ record }) => record).join('、')} 后再试；在那里制作的音乐和配音会被算作不再使用。`,
      ].join('');
    // The content doesn't matter yet, only that it can be read: without this list, restored files
    // would be collected again.
    return readKeepList(rootPath).then(
      () => undefined,
      error => {
        log.error('保留清单读不了，回收停用:', error);
        return '无法读取存储路径里的保留清单，请检查文件夹权限后重试。';
      },
    );
  }

  async function requireGuards(at: MediaPlaces): Promise<void> {
    const refusal = await refusalFor(at);
    if (refusal) throw new Error(refusal);
  }

  // Throws when a source can't be read, since a reference that goes unseen would cost a file.
  async function findReferences(at: MediaPlaces, refs: readonly unknown[], browser: string) {
    await pages.note(browser, refs);
    const others = await pages.readOthers(browser);
    const found = new Set<string>();
    await scanReferenceFolder(join(at.rootPath, 'projects'), '项目', found);
    await scanReferenceFolder(join(paths.userData, 'conversations'), '对话', found);
    // All roots share the cache.
    let isCacheClear = true;
    // The loop goes on after a root that can't be read, as the next one may still add references.
    // A single unreadable root protects the whole cache, because its projects may name files
    // there.
    for (const root of at.uncopiedRoots ?? [])
      if (!(await scanFormerRoot(root, await presenceOf(root), found))) isCacheClear = false;
    const isNamedHere = namedBy([...found, ...refs, ...others.refs], at);
    const isNamed = (path: string) =>
      isNamedHere(path) || (!isCacheClear && isInsideFolder(at.cacheDir, path));
    // `mayName` covers files whose time suggests that another browser may use them without having
    // listed them yet. `isNamed` leaves this out and needs only a path, which is what a purge has.
    const isUnused = ({ abs, mtime }: GcCandidate) => !isNamed(abs) && !others.mayName(mtime);
    return { isNamed, isUnused, isCacheClear };
  }

  // The order matters: the installation is recorded, the guards are asked, and leftovers are
  // removed before the scan, which a half-written project file would stop. A refusal is returned
  // as `blocked`, while a missing list of references throws.
  async function plan(
    at: MediaPlaces,
    refs: unknown,
    scope?: unknown,
    browser = '',
  ): Promise<MediaGcPlanResult> {
    const scoped = scope !== undefined && scope !== null;
    const nothing = { token: '', files: 0, bytes: 0, skippedDirs: [], scoped };
    await touchInstallRecord(at);
    const blocked = await refusalFor(at);
    if (blocked) return { ...nothing, blocked };
    await removeLeftovers({ places: () => at, presenceOf }, paths.userData);
    if (!Array.isArray(refs)) throw new Error('没有收到引用清单，本次不清理');
    // An empty or malformed scope selects nothing. Without this line it could end as a plan for
    // every unused file.
    if (scoped && !(Array.isArray(scope) && scope.length > 0)) return nothing;

    const { isNamed, isUnused, isCacheClear } = await findReferences(at, refs, browser);
    const isInScope = Array.isArray(scope) ? namedBy(scope, at) : () => true;
    // A file that something names, or has named until now, needs the list no longer.
    const isReleased = (home = '') => isNamed(home) || (scoped && isInScope(home));
    // Done before the files are picked, so a file released here can be in this very plan. A scoped
    // plan also releases the files it was asked for, even if nothing has named them since they
    // were restored.
    const kept = new Set<unknown>(
      await changeKeepList(at.rootPath, list => list.filter(rel => !isReleased(homeOf(rel, at)))),
    );
    const { files: all, skippedDirs } = await scanCandidateFiles(at, now());
    if (!isCacheClear) skippedDirs.push({ dir: basename(at.cacheDir), reason: 'shared' });
    const unused = all.filter(file => isUnused(file) && !kept.has(entryPathOf(file.abs, at)));
    // The scope is asked about media only, so a sidecar comes along without being listed in it.
    const files = withSidecars(unused, ({ abs }) => isInScope(abs));

    // Plans that were never swept would pile up otherwise.
    for (const [token, { createdAt }] of plans) if (now() - createdAt > planLifetimeMs) plans.delete(token);
    const token = randomBytes(12).toString('hex');
    plans.set(token, { files, createdAt: now(), rootPath: at.rootPath, refs });
    return { token, files: files.length, bytes: totalSize(files), skippedDirs, scoped };
  }

  async function sweep(at: MediaPlaces, token: string, refs?: unknown, browser = '') {
    const stored = plans.get(token);
    // A token is refused when it is unknown, older than ten minutes, or made for another root.
    if (!stored || stored.rootPath !== at.rootPath || now() - stored.createdAt > planLifetimeMs) {
      plans.delete(token);
      throw new Error('plan 已过期，请重新扫描');
    }
    await requireGuards(at);
    return withSweepLock(at.rootPath, now(), async () => {
      // Spent only once the lock is held: a sweep that finds another one at work can be tried
      // again with the same token.
      plans.delete(token);
      const { isUnused } = await findReferences(at, Array.isArray(refs) ? refs : stored.refs, browser);
      const still: GcCandidate[] = [];
      // The page may have used a file since the plan, or something may have rewritten it. Either
      // keeps it where it is.
      for (const file of stored.files) if (isUnused(file) && (await isUnchanged(file))) still.push(file);
      return moveToTrash(
        withSidecars(still, () => true),
        at,
        await ownId(),
        now(),
      );
    });
  }

  async function readTrash({ rootPath }: MediaPlaces) {
    const id = await ownId();
    const batches = rootPath ? await listTrashBatches(rootPath) : [];
    return batches.map(batch => ({ ...batch, foreign: isForeign(batch, id) }));
  }

  async function list(at: MediaPlaces): Promise<MediaTrashBatch[]> {
    return (await readTrash(at)).map(({ batch, createdAt, bytes, foreign, entries }) => {
      // Entries come from a manifest on disk and may be null or lack a path. Such entries are left
      // out of the sample but still count in `files`.
      const sample = entries.slice(0, 20).flatMap(entry => (typeof entry?.rel === 'string' ? entry.rel : []));
      return { batch, createdAt, bytes, foreign, files: entries.length, sample };
    });
  }

  async function restore(at: MediaPlaces, name: string) {
    if (at.rootPath) await requireGuards(at);
    const asked = (await readTrash(at)).filter(({ batch }) => name === 'all' || batch === name);
    const result = await restoreBatches(
      asked.filter(({ foreign }) => !foreign),
      at,
    );
    // A single foreign batch is not restored, and its entries are reported as skipped: a batch of
    // three gives `skipped: 3`. With "all", foreign batches are passed over without being counted.
    return name !== 'all' && asked[0]?.foreign ? { ...result, skipped: asked[0].entries.length } : result;
  }

  // Needs the references too, because a file in the trash that is named again is restored, not
  // deleted.
  async function purge(at: MediaPlaces, name: string, refs: unknown, browser = '') {
    if (name !== 'all') throw new Error('只支持清空全部');
    if (!Array.isArray(refs)) throw new Error('没有收到引用清单，本次不清空');
    if (at.rootPath) await requireGuards(at);
    const own = (await readTrash(at)).filter(({ foreign }) => !foreign);
    // With nothing of its own in the trash, it answers before the references are gathered and the
    // lock is taken.
    if (own.length === 0) return purgeBatches([], at, () => true);
    const { isNamed } = await findReferences(at, refs, browser);
    return withSweepLock(at.rootPath, now(), () => purgeBatches(own, at, isNamed));
  }

  // `recallFile` and `notePage` stay out of the queue, so they can run while a plan or sweep is
  // under way.
  return {
    recallFile,
    notePage: pages.note,
    touchInstallRecord: inTurn(touchInstallRecord),
    plan: inTurn(plan),
    sweep: inTurn(sweep),
    list: inTurn(list),
    restore: inTurn(restore),
    purge: inTurn(purge),
  };
}

export type MediaGc = ReturnType<typeof createMediaGc>;
