import { createLog } from '@/common/log';
import { computeCloudDigest } from '../body/digest';
import { isNotFound, type Progress, type ProjectCloudLink, type ProjectStorageResult } from '../records';
import type { SyncSession } from '../session';
import { isLocalComplete } from './localCopies';
import { type Pulled, pullCloudProject } from './pullCloudProject';

const log = createLog('projectCloudSync');
const progressMs = 300;

type DigestOptions = Parameters<typeof computeCloudDigest>[3];

async function localDigest({ local, encoder }: SyncSession, id: string, options?: DigestOptions) {
  const entry = local.entry(id);
  const record = await local.load(id);
  return entry && record ? computeCloudDigest(encoder, record, entry, options) : undefined;
}

/** Whether the project holds something that the cloud doesn't. Nothing when its link can't tell. */
export async function hasOwnChanges(
  session: SyncSession,
  id: string,
  { pushedHash, pushedName, pushedCover }: ProjectCloudLink,
) {
  if (!pushedHash) return undefined;
  const pushed = { pushedName, pushedCover };
  const current = await localDigest(session, id, pushed);
  if (current?.digest === pushedHash) return false;
  // Uploads that were given up since the push are no change of the user's.
  if (!current?.encoded.localOnly.length) return true;
  return (await localDigest(session, id, { ...pushed, retryFailed: true }))?.digest !== pushedHash;
}

/** Notes that the project is what the cloud has. */
export async function relink(session: SyncSession, id: string, cloudId: string, { rev, savedAt }: Pulled) {
  const known = await session.links.get(id);
  const pushedName = session.local.entry(id)?.name;
  const current = await localDigest(session, id, { pushedName }).catch(
    error => void log.warn('算本地摘要失败', error),
  );
  const link: ProjectCloudLink = {
    owner: session.owner,
    cloudId,
    rev,
    syncedAt: Date.now(),
    localSavedAtAtSync: savedAt,
    ...(current && { pushedHash: current.digest, pushedName, pushedCover: current.pushedCover }),
  };
  // The user may have stopped the project's sync meanwhile.
  if (known && !(await session.links.get(id))) return;
  await session.links.put(id, link);
  session.marks.clearProjectSyncDeferred(id);
  session.marks.clearProjectRemoteNewer(id);
  session.setStatus(id, { status: 'synced' });
}

function progressBadge(session: SyncSession, id: string): Progress {
  let shownAt = 0;
  return (done, count) => {
    if (!session.statuses().has(id) || count === 0) return;
    if (done > 0 && done < count && Date.now() - shownAt < progressMs) return;
    shownAt = Date.now();
    session.setStatusUnlessUploading(id, { status: 'downloading', count, done });
  };
}

/**
 * Brings a linked project up to date. The caller holds the project's lock, and has seen that the local version holds no
 * changes of its own, or has copied it. What nobody asked for is `quiet`, and replaces no whole version by one with gaps.
 */
export function pullIntoLinked(
  session: SyncSession,
  id: string,
  cloudId: string,
  { quiet = false } = {},
): Promise<ProjectStorageResult<Pulled>> {
  const { toast, setStatus } = session;
  return session.hold(id, async () => {
    if (!quiet) toast.info('正在从云端更新项目');
    const status = session.statuses().get(id);
    const answer = await pullCloudProject(session, id, cloudId, {
      onProgress: progressBadge(session, id),
      beforeWrite: quiet
        ? async missing => missing === 0 || !(await isLocalComplete(session, id))
        : undefined,
    }).finally(() => {
      if (session.statuses().get(id)?.status === 'downloading') setStatus(id, status);
    });
    // The user may have stopped the project's sync meanwhile.
    if (!(await session.links.get(id))) return answer;
    if (answer.ok) await relink(session, id, cloudId, answer.data);
    else if (isNotFound(answer)) await session.unlink(id, { isCloudDeleted: true });
    else if (!quiet && session.isRunning()) {
      setStatus(id, { status: 'failed', error: answer.code });
      toast.error('云端更新失败，已打开本机版本');
    }
    return answer;
  });
}
