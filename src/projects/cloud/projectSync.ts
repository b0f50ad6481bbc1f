import { toAssetUrl } from '@/common/assetUrl';
import { withTimeout } from '@/common/async';
import { createLog } from '@/common/log';
import { createChecks } from './checks';
import { createLinking } from './linking';
import { createConflicts } from './pull/conflict';
import { createProjectPusher } from './push/pusher';
import { createUploadWatcher } from './push/uploadWatcher';
import type { ProjectCloudLink, ProjectSyncStatus } from './records';
import { createSyncSession, type SyncCollaborators } from './session';
import { changedAt } from './syncState';

const log = createLog('projectCloudSync');

export type ProjectSync = ReturnType<typeof createProjectSync>;

/** Keeps one account's linked projects and their cloud copies in step. */
export function createProjectSync(collaborators: SyncCollaborators) {
  const session = createSyncSession(collaborators);
  const { local, index } = session;
  const conflicts = createConflicts(session);
  const watcher = createUploadWatcher(session, id => pusher.pushNow(id));
  const resolveDeferred = (id: string) =>
    conflicts.askForOpenProject(id).catch(error => log.error('冲突处理失败', id, error));
  const pusher = createProjectPusher(session, {
    trackUploads: watcher.track,
    onPushed: index.schedule,
    onConflict: resolveDeferred,
  });
  const checks = createChecks(session, pusher, conflicts);

  function storedStatus({ owner, lastError, uploadingHashes = [] }: ProjectCloudLink): ProjectSyncStatus {
    if (owner !== session.owner) return { status: 'foreign' };
    if (lastError) return { status: 'failed', error: lastError };
    const count = uploadingHashes.length;
    return count > 0 ? { status: 'uploading', count } : { status: 'unknown' };
  }

  async function showStoredStatuses() {
    const links = Object.entries(await session.links.all());
    session.setStatuses(links.map(([id, link]) => [id, storedStatus(link)]));
    for (const [id, { owner, uploadingHashes = [] }] of links)
      if (owner === session.owner && uploadingHashes.length > 0) watcher.track(id, uploadingHashes);
  }

  /** A cover that was pulled before its file. That is no change of the project. */
  async function completeCovers(hash: string) {
    const waiting = () => local.list().filter(({ thumbnail }) => thumbnail === toAssetUrl(hash));
    const path = waiting().length > 0 && (await session.media.locate(hash));
    if (path) for (const { id } of waiting()) local.upsert({ id, thumbnail: toAssetUrl(path) });
  }

  return {
    ...checks,
    ...createLinking(session, pusher, checks.beforeOpen),
    resolveDeferred,
    isBusy: session.holdsSaves,
    hold: session.hold,
    unlink: (id: string) => session.unlink(id),
    onLocalSaved(id: string) {
      pusher.touch(id);
      session.links
        // A save is one also where the clock stands, or a name was given on a device whose clock is ahead.
        .patch(id, ({ savedAt = 0, localSavedAtAtSync }) => ({
          savedAt: Math.max(changedAt(local.entry(id)), savedAt + 1, localSavedAtAtSync + 1),
        }))
        .catch(error => log.warn('记保存时间失败', id, error));
    },
    /** The index too: the browser edition goes by its names, and would save an old one over a new. */
    flush: (budgetMs: number) =>
      withTimeout(pusher.flush().then(index.flush), budgetMs, 'flush').catch(() => {}),

    async start(): Promise<void> {
      try {
        await showStoredStatuses();
        await checks.refreshAll(true);
      } catch (error) {
        log.warn('初始检查失败', error);
      }
    },
    stop() {
      session.end();
      for (const piece of [pusher, watcher, index]) piece.stop();
      session.marks.clearAll();
    },

    onMediaReady: (hash: string) =>
      completeCovers(hash).catch(error => log.warn('封面补上失败', hash.slice(0, 12), error)),
    /** Pushes projects that have failed for one of these reasons: they needn't wait any longer. */
    pushFailed(...codes: string[]) {
      for (const [id, { error = '' }] of session.statuses())
        if (codes.includes(error)) void pusher.pushNow(id);
    },
  };
}
