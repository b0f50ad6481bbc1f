/*
 * Moves media files into batch folders under the trash and back again. `moveToTrash` writes a
 * batch's manifest and then moves its files, while restoring, purging and recalling all go through
 * `bringHome`, which handles entries one by one and answers a lookup by fate. From those fates the
 * callers take their counts and decide whether a batch folder may be deleted. No lock is taken
 * here.
 */
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type {
  MediaGcSweepResult,
  MediaTrashPurgeResult,
  MediaTrashRestoreResult,
} from '@/common/bridge/mediaGcApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { MediaPlaces } from '../mediaReferences';
import { isFile } from '../paths';
import type { GcCandidate } from './candidates';
import { examine, hasCode, moveFile } from './files';
import {
  changeKeepList,
  entryPathOf,
  findTrashedCopy,
  forgetListing,
  homeOf,
  type TrashBatch,
  type TrashEntry,
  totalSize,
  trashOf,
  writeManifest,
} from './trashFolder';

const log = createLog('media-gc');

const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true });

/** The manifest comes first: after a crash in the middle, every moved file can still be restored. */
export async function moveToTrash(
  files: readonly GcCandidate[],
  places: MediaPlaces,
  installId: string,
  now: number,
): Promise<MediaGcSweepResult> {
  // A file that lies neither in a media folder nor in the cache has no entry path. It is dropped
  // here, so it stays where it is and doesn't show up in `failed`.
  const planned = files.flatMap(({ abs, size, mtime }) => {
    const rel = entryPathOf(abs, places);
    return rel ? [{ abs, entry: { rel, size, mtime } }] : [];
  });
  if (planned.length === 0) return { batch: null, moved: 0, bytes: 0, failed: [] };
  // Cut to whole seconds and without colons, which Windows forbids in names: 10:20:30.123 UTC
  // becomes 10-20-30.
  const batch = new Date(now).toISOString().slice(0, 19).replaceAll(':', '-');
  const dir = join(trashOf(places.rootPath), batch);
  // A second sweep within that second would overwrite the first one's manifest.
  if (existsSync(dir)) throw new Error('同一秒内重复清扫，请稍后重试');
  await writeManifest(
    dir,
    now,
    installId,
    planned.map(({ entry }) => entry),
  );

  const moved: TrashEntry[] = [];
  const failed: MediaGcSweepResult['failed'] = [];
  for (const { abs, entry } of planned) {
    await moveFile(abs, join(dir, entry.rel)).then(
      () => moved.push(entry),
      error => failed.push({ rel: entry.rel, error: errorMessage(error) }),
    );
  }
  // A listing cached just before the sweep doesn't know these files, and `recallFile` would miss
  // them until it expires.
  forgetListing(places.rootPath);
  if (failed.length > 0) {
    // The manifest still names every planned file. With three planned and one failed, it is
    // rewritten to name two; with none moved, the folder goes.
    const repair = moved.length > 0 ? writeManifest(dir, now, installId, moved) : removeFolder(dir);
    await repair.catch(error => log.warn('清单重写失败，回收站统计可能偏大:', batch, error));
  }
  return { batch: moved.length > 0 ? batch : null, moved: moved.length, bytes: totalSize(moved), failed };
}

/**
 * 'absent' means that the batch has no such file, 'occupied' that its home is taken, and 'left'
 * that the copy is there but wasn't wanted.
 */
type Fate = 'restored' | 'absent' | 'occupied' | 'failed' | 'left';

/** Brings those files of a batch home that are wanted there; answers what became of each, with its size. */
async function bringHome(
  { batch, dir, entries }: Pick<TrashBatch, 'batch' | 'dir' | 'entries'>,
  places: Pick<MediaPlaces, 'rootPath' | 'cacheDir'>,
  isWanted: (home: string) => boolean,
) {
  const fates: { fate: Fate; size: number; rel: string }[] = [];
  for (const entry of entries) {
    const rel = String(entry?.rel);
    const home = homeOf(entry?.rel, places);
    try {
      // Thrown before `rel` is joined to the batch folder, so a manifest entry that leads
      // elsewhere touches no file.
      if (!home) throw new Error('清单含非法条目，已跳过');
      const copy = await examine(join(dir, rel));
      const isMoved = copy && isWanted(home);
      if (isMoved) await moveFile(join(dir, rel), home);
      fates.push({ fate: isMoved ? 'restored' : copy ? 'left' : 'absent', size: copy?.size ?? 0, rel });
    } catch (error) {
      const isTaken = hasCode(error, 'EEXIST');
      if (!isTaken) log.warn('恢复失败:', batch, rel, error);
      fates.push({ fate: isTaken ? 'occupied' : 'failed', size: 0, rel });
    }
  }
  const having = (...wanted: Fate[]) => fates.filter(({ fate }) => wanted.includes(fate));
  // Runs even when nothing was restored: an unreadable keep list rejects here, before a caller
  // gets to delete the batch.
  await changeKeepList(places.rootPath, list => [...list, ...having('restored').map(({ rel }) => rel)]);
  return having;
}

/** Somebody asks for a file, so it is in use: it comes home from the trash. Answers where it lies now. */
export async function recallFile(
  path: string,
  rootPath: string,
  cacheDir: string,
): Promise<string | undefined> {
  const copy = await findTrashedCopy(path, rootPath, cacheDir);
  if (!copy) return undefined;
  log.warn('从 .trash 找回了仍被引用的文件（引用源清单可能漏扫）:', copy);
  const dir = dirname(dirname(copy));
  // Built from the copy and not from `path`, which may lack the extension. The `.json` beside the
  // file comes along; without one, that entry is merely 'absent'.
  const rel = `${basename(dirname(copy))}/${basename(copy)}`;
  const places = { rootPath, cacheDir };
  await bringHome(
    { batch: basename(dir), dir, entries: [{ rel }, { rel: `${rel}.json` }] },
    places,
    () => true,
  );
  // Home comes first, also when another file had taken it. If the move failed, the copy in the
  // trash still serves.
  for (const place of [homeOf(rel, places), copy]) if (place && (await isFile(place))) return place;
  return undefined;
}

export async function restoreBatches(
  batches: readonly TrashBatch[],
  places: MediaPlaces,
): Promise<MediaTrashRestoreResult> {
  const result = { restored: 0, skipped: 0, failed: 0 };
  for (const batch of batches) {
    const having = await bringHome(batch, places, () => true);
    result.restored += having('restored').length;
    result.skipped += having('absent', 'occupied').length;
    result.failed += having('failed').length;
    // An entry that is absent doesn't hold the folder back, but an occupied one does, as its copy
    // exists only here. One restored, one absent and one occupied count as 1 restored and 2
    // skipped, and the folder stays.
    if (having('failed', 'occupied').length === 0) await removeFolder(batch.dir).catch(() => {});
  }
  return result;
}

/** Deletes batches. A file that something names after all goes home; a batch with a file that can't stays whole. */
export async function purgeBatches(
  batches: readonly TrashBatch[],
  places: MediaPlaces,
  isNamed: (path: string) => boolean,
): Promise<MediaTrashPurgeResult> {
  const result = { removedBatches: 0, files: 0, bytes: 0, restored: 0, keptBatches: 0 };
  for (const batch of batches) {
    // A name for `a.png` also brings `a.png.json` home.
    const having = await bringHome(
      batch,
      places,
      home => isNamed(home) || isNamed(home.replace(/\.json$/, '')),
    );
    const problems = having('failed', 'occupied').length;
    result.restored += having('restored').length;
    try {
      // Caught below, so that the batch counts as kept and the next one still gets its turn.
      if (problems > 0) throw new Error(`批次有 ${problems} 个条目放不回原位，整批保留不删`);
      await removeFolder(batch.dir);
      result.removedBatches++;
      result.files += having('left').length;
      result.bytes += totalSize(having('left'));
    } catch (error) {
      result.keptBatches++;
      log.warn('批次删除失败:', batch.batch, error);
    }
  }
  return result;
}
