/*
 * Turns word of a newer cloud revision into a quiet pull. Requests wait in one serial queue, are
 * checked again when their turn comes, and then run under the project's lock. A project with
 * changes of its own gets the conflict status instead.
 */
import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import type { SyncSession } from '../session';
import { changedAt, savedAtOf } from '../syncState';
import { hasOwnChanges, pullIntoLinked } from './linkedPull';
import { backupFailed } from './pullCloudProject';

const log = createLog('projectCloudSync');

/** Fetches newer versions while the home shows, one project at a time, so that opening needn't wait for them. */
export function createBackgroundPulls(session: SyncSession) {
  const { local, editor } = session;
  const inTurn = createSerialQueue();
  const queued = new Set<string>();
  /** The revisions that would have replaced a whole version by one with gaps. */
  const refused = new Map<string, number>();

  async function pull(id: string, cloudRev: number) {
    const before = changedAt(local.entry(id));
    const link = await session.ownLink(id);
    if (!link || link.rev >= cloudRev) return;
    // Only a link without a pushedHash answers undefined and lets the save times decide; a false
    // must stand, hence ?? and not ||.
    if (
      (await hasOwnChanges(session, id, link)) ??
      savedAtOf(local.entry(id), link) !== link.localSavedAtAtSync
    ) {
      return session.setStatusUnlessUploading(id, { status: 'conflict' });
    }
    // Computing the digest takes time, and a save made meanwhile would make its answer stale.
    if (changedAt(local.entry(id)) !== before) return;
    const answer = await pullIntoLinked(session, id, link.cloudId, { quiet: true });
    if (!answer.ok && answer.code === backupFailed) refused.set(id, cloudRev);
  }

  return function queuePull(id: string, cloudRev: number): void {
    // A refusal holds for one revision: after 7 was refused, 7 is skipped but 8 is tried.
    if (queued.has(id) || refused.get(id) === cloudRev) return;
    queued.add(id);
    inTurn('pull', async () => {
      if (!session.isRunning() || session.isBusy(id) || editor.canvasOf(id) || !local.entry(id)) return;
      await local.withLock(id, () => pull(id, cloudRev));
    })
      .catch(error => log.warn('后台预拉失败', id, error))
      .finally(() => queued.delete(id));
  };
}
