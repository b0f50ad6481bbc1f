/*
 * Pushes local projects to the cloud and turns each answer into a link update, a status and an
 * outcome for the schedule. A push runs in its project's turn, skips what is unchanged, and hands
 * the answer to accept or meetRefusal, which passes revision conflicts on to meetConflict. The
 * link carries what must outlast a push, while the tries map remembers what was already attempted,
 * until accept or fail clears it.
 */
import { errorCode } from '@/common/errors';
import { createLog } from '@/common/log';
import { newProjectId } from '../../names';
import { type CloudDigest, computeCloudDigest } from '../body/digest';
import { toJsonBytes } from '../body/jsonBytes';
import { type CloudProjectView, isNotFound, type ProjectCloudLink, type StorageFailure } from '../records';
import type { SyncSession } from '../session';
import { mediaUploadFailed, savedAtOf, settledStatus } from '../syncState';
import { adoptOwnPush, noteSentBody } from './lostAnswers';
import { createPushSchedule, type PushOutcome } from './schedule';

const log = createLog('projectCloudSync');

const permanentStatuses = [400, 403, 413, 422];
/** The body was written a moment ago: the site may not see it yet. */
const retriedOnceCodes = ['OBJECT_MISSING', 'INVALID_KEY'];

interface PushListeners {
  trackUploads(id: string, hashes: string[]): void;
  onPushed(): void;
  onConflict(id: string): void;
}

export type ProjectPusher = ReturnType<typeof createProjectPusher>;

export function createProjectPusher(session: SyncSession, listeners: PushListeners) {
  const { links, transport, local, setStatus } = session;
  /** Facts that a project's tries must remember since its last success or failure. */
  const tries = new Map<string, { isForced?: boolean; wasRefused?: boolean; hasNewCloudId?: boolean }>();
  const note = (id: string, facts: NonNullable<ReturnType<typeof tries.get>>) =>
    tries.set(id, { ...tries.get(id), ...facts });
  const reportedLocalOnly = new Map<string, Set<string>>();

  // push asks this before loading and again after the digest, since either answer may change
  // during the work.
  const isPaused = (id: string) => session.isBusy(id) || session.marks.isProjectSyncDeferred(id);

  function retry(
    id: string,
    { code, retryAfterMs }: Pick<StorageFailure, 'code' | 'retryAfterMs'>,
  ): PushOutcome {
    // Signed out, the push ends and its status is taken away. Any other code keeps the project
    // shown as syncing, with the code beside it.
    const isSignedOut = code === 'NO_IDENTITY';
    setStatus(id, isSignedOut ? undefined : { status: 'syncing', error: code });
    return isSignedOut ? 'done' : { retryAfterMs };
  }

  async function fail(id: string, code: string): Promise<PushOutcome> {
    // Clearing the tries gives a later push its single retries back. The code also goes into the
    // link, from which the status is built when sync starts.
    tries.delete(id);
    setStatus(id, { status: 'failed', error: code });
    await links.patch(id, { lastError: code });
    return 'done';
  }

  function reportLocalOnly(id: string, urls: string[], isKnown: boolean) {
    const reported = reportedLocalOnly.get(id);
    reportedLocalOnly.set(id, new Set(urls));
    // Warns only when the list has a new file: after a and b, b alone stays quiet, but b and c
    // then warn of 2. An empty list is quiet too.
    if (isKnown || urls.every(url => reported?.has(url))) return;
    session.toast.warning(
      `${urls.length} 个素材未上云（文件已不存在、超过单文件上限或上传失败），只保存在这台电脑上`,
    );
  }

  async function accept(
    id: string,
    link: ProjectCloudLink,
    savedAt: number,
    { digest, encoded, pushedCover }: CloudDigest,
    { rev, missingHashes: missing = [] }: CloudProjectView,
  ): Promise<PushOutcome> {
    tries.delete(id);
    // The link is read afresh, because its uploads may have moved on during the push. With a and b
    // still uploading and b and c missing, the result is a, b and c, a count of 3.
    const uploading = [...new Set([...((await links.get(id))?.uploadingHashes ?? []), ...missing])];
    // The link is written also after a stop: one that lags behind would take its own push for another device's.
    const isLinked = await links.patch(id, {
      rev,
      syncedAt: Date.now(),
      localSavedAtAtSync: savedAt,
      pushedHash: digest,
      pushedName: link.pushedName,
      pushedCover,
      lastError: undefined,
      sentBodyKeys: undefined,
      uploadingHashes: uploading.length > 0 ? uploading : undefined,
    });
    if (!isLinked || !session.isRunning()) return 'done';
    if (missing.length > 0) {
      await session.media
        .requeue(missing.map(hash => ({ hash, path: encoded.sources[hash] })))
        .catch(error => log.warn('重排缺失素材失败', error));
      listeners.trackUploads(id, missing);
    }
    setStatus(
      id,
      uploading.length > 0 ? { status: 'uploading', count: uploading.length } : { status: 'synced' },
    );
    listeners.onPushed();
    // This link was read before the push, so it still has the lastError that the patch above
    // cleared.
    reportLocalOnly(id, encoded.localOnly, link.lastError === mediaUploadFailed);
    return 'done';
  }

  async function meetConflict(id: string, link: ProjectCloudLink): Promise<PushOutcome> {
    const cloud = await transport.get(link.cloudId);
    if (!session.isRunning()) return 'done';
    if (cloud.ok) {
      // The clash may be with this device's own commit whose answer was lost. The link has then
      // moved to that revision, and pushing again starts from it.
      if (await adoptOwnPush(links, id, link, cloud.data)) return 'again';
      setStatus(id, { status: 'conflict' });
      listeners.onConflict(id);
      return 'done';
    }
    if (!isNotFound(cloud)) return retry(id, cloud);
    // Not found at revision 5 means the project was deleted in the cloud; at revision 0 it had
    // never been accepted there.
    if (link.rev > 0) {
      await session.unlink(id, { isCloudDeleted: true });
      return 'done';
    }
    // The id is taken by a project that this account can't see.
    if (tries.get(id)?.hasNewCloudId) return fail(id, 'ID_CONFLICT');
    // Allows one new id: a second clash finds this note and fails instead of drawing ids without
    // end.
    note(id, { hasNewCloudId: true });
    await links.patch(id, { cloudId: newProjectId() });
    return 'again';
  }

  async function meetRefusal(
    id: string,
    link: ProjectCloudLink,
    refusal: StorageFailure,
    requestedAt: number,
  ) {
    const { status, code } = refusal;
    const isRetriedOnce = status === 400 && retriedOnceCodes.includes(code) && !tries.get(id)?.wasRefused;
    // The first 400 with OBJECT_MISSING is noted and retried; a second in a row finds the note and
    // fails. Another refusal in between, such as a 503, resets the note and so allows one more
    // retry.
    note(id, { wasRefused: isRetriedOnce });
    if (code === 'REV_CONFLICT') return meetConflict(id, link);
    if (status === 401 && code === 'INTROSPECT_REJECTED') {
      if (await session.recoverIdentity(requestedAt)) return 'again';
      // Shown but not stored: unlike fail, this leaves the link's lastError and the tries as they
      // are.
      setStatus(id, { status: 'failed', error: code });
      return 'done';
    }
    return permanentStatuses.includes(status) && !isRetriedOnce ? fail(id, code) : retry(id, refusal);
  }

  // Two tests can spare the upload. Equal save times end it before the body is loaded; a project
  // saved again with the same content gets past that and stops at the digest. A forced push skips
  // both.
  async function push(id: string): Promise<PushOutcome> {
    const link = await session.ownLink(id);
    const entry = local.entry(id);
    if (!link || !entry || isPaused(id)) return 'done';
    const isForced = tries.get(id)?.isForced ?? false;
    // Read before the body: a save in between must count as not pushed.
    const savedAt = savedAtOf(entry, link);
    const settled = link.uploadingHashes?.length
      ? { status: 'uploading' as const, count: link.uploadingHashes.length }
      : settledStatus(link);
    // A link at revision 0 goes on whatever its times say, since the cloud has accepted nothing
    // yet.
    if (!isForced && link.rev > 0 && savedAt === link.localSavedAtAtSync) {
      setStatus(id, settled);
      return 'done';
    }
    const record = await local.load(id);
    if (!record) return 'done';
    // The link's name goes into the digest, while the request below carries the entry's current
    // name.
    const { pushedName = entry.name } = link;

    setStatus(id, { status: 'syncing' });
    let content: CloudDigest;
    try {
      content = await computeCloudDigest(session.encoder, record, entry, {
        pushedName,
        pushedCover: link.pushedCover,
        retryFailed: isForced,
      });
    } catch (error) {
      log.warn('上云改写失败，稍后重试', id, error);
      return retry(id, { code: errorCode(error) ?? 'ENCODE_FAILED' });
    }
    if (!session.isRunning()) return 'done';
    // The window that holds the project may only be showing it.
    if (isPaused(id)) return {};
    if (!isForced && content.digest === link.pushedHash) {
      // Failed media stay on record although the content is unchanged; any other error is dropped.
      // Storing savedAt lets the next push stop at the first test.
      const lastError = link.lastError === mediaUploadFailed ? link.lastError : undefined;
      await links.patch(id, {
        localSavedAtAtSync: savedAt,
        lastError,
        pushedName,
        pushedCover: content.pushedCover,
      });
      setStatus(id, settled);
      listeners.onPushed();
      return 'done';
    }

    const json = await toJsonBytes(content.encoded.project);
    const requestedAt = Date.now();
    const answer = await transport.push(link.cloudId, {
      json,
      baseRev: link.rev,
      name: entry.name,
      thumbnailHash: content.thumb,
      hashes: content.encoded.hashes,
      // Puts the body's key into the link, where adoptOwnPush looks for it should the answer to
      // this commit be lost.
      beforeCommit: key => noteSentBody(links, id, link, key),
    });
    if (answer.ok) return accept(id, { ...link, pushedName }, savedAt, content, answer.data);
    return session.isRunning() ? meetRefusal(id, link, answer, requestedAt) : 'done';
  }

  const schedule = createPushSchedule(id =>
    local
      .inTurn(id, () => push(id))
      .catch(error => {
        // Whatever push throws ends as a retry, so the schedule still gets an outcome.
        log.error('推送异常', id, error);
        return retry(id, { code: 'PUSH_ERROR' });
      }),
  );

  return {
    ...schedule,
    /** `force` pushes also what looks unchanged, and gives failed media another chance. */
    pushNow(id: string, { force = false } = {}): Promise<void> {
      // Kept in the tries rather than passed along, so that retries of this push stay forced too.
      if (force) note(id, { isForced: true });
      return schedule.pushNow(id);
    },
  };
}
