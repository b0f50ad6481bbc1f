/*
 * Compares linked projects with their cloud copies and starts the push, pull, question or badge
 * that follows. A sweep over the list, the moment before a project opens and a poll of one project
 * share the same judgement: revisions and save times first, then the content where the cloud is
 * ahead. Links and busy marks are looked at again after waiting, because pushes, pulls and other
 * windows go on meanwhile.
 */
import { createLog } from '@/common/log';
import { adoptCloudNames } from './cloudNames';
import { createBackgroundPulls } from './pull/backgroundPulls';
import type { Conflicts } from './pull/conflict';
import { hasOwnChanges, pullIntoLinked } from './pull/linkedPull';
import { repairAtOpen } from './pull/repair';
import { adoptOwnPush } from './push/lostAnswers';
import type { ProjectPusher } from './push/pusher';
import { type CloudProjectView, isNotFound, type ProjectCloudLink } from './records';
import type { SyncSession } from './session';
import { compareSyncState, type SyncState, savedAtOf, settledStatus } from './syncState';

const log = createLog('projectCloudSync');
const quickMs = 5000;
const refreshPauseMs = 30_000;

/**
 * 'same' means that there is nothing to fetch, so it also covers a project with unpushed changes
 * of its own.
 */
export type RemoteCheck = 'skip' | 'same' | 'newer' | 'conflict';

/** Compares projects with their cloud copies, and sets off what follows from it. */
export function createChecks(session: SyncSession, pusher: ProjectPusher, conflicts: Conflicts) {
  const { transport, local, marks, setStatus, setStatusUnlessUploading } = session;
  const queuePull = createBackgroundPulls(session);
  const statusOf = (id: string) => session.statuses().get(id);
  // Lower than any time, so the first sweep passes the pause check.
  let refreshedAt = Number.NEGATIVE_INFINITY;

  // A push that ended with a noted error is shown again, not repeated: the error stays in the link
  // until a retry or another change to the link removes it.
  function pushChanges(id: string, { lastError }: ProjectCloudLink) {
    if (lastError) setStatus(id, { status: 'failed', error: lastError });
    else void pusher.pushNow(id);
  }

  /** A newer revision may be this device's own push, whose answer is just being noted or was lost. */
  const linkAfterOwnPushes = (id: string, cloud: CloudProjectView) =>
    local.inTurn(id, async () => {
      // Read within the turn, since whoever had the turn before may have changed the link.
      const link = await session.ownLink(id);
      return link && ((await adoptOwnPush(session.links, id, link, cloud)) ?? link);
    });

  /** Where the cloud is ahead, the content decides: a save that changed nothing is no conflict, and clocks may lie. */
  async function judge(id: string, known: ProjectCloudLink, cloud: CloudProjectView): Promise<SyncState> {
    // With the link at revision 1 and the cloud at 2, the link is read anew in its turn. If it
    // says 2 by then, the comparison runs against 2 and sees no foreign version. Without a link to
    // read, the known one serves.
    const link = (cloud.rev > known.rev && (await linkAfterOwnPushes(id, cloud))) || known;
    const state = compareSyncState(link, local.entry(id), cloud.rev);
    if (state === 'synced' || state === 'dirty') return state;
    // When the content gives no answer (null or undefined), the verdict by revision and save time
    // stands.
    const isChanged = (await hasOwnChanges(session, id, link)) ?? state === 'conflict';
    return isChanged ? 'conflict' : 'cloudNewer';
  }

  async function refresh(id: string, link: ProjectCloudLink, cloud: CloudProjectView | undefined) {
    if (!cloud) {
      // Revision 0 means that no push has succeeded yet, so absence from the cloud is expected.
      // With a higher revision the list alone is no proof, as it may be older than the link; a
      // direct request must confirm the loss before the link goes.
      if (link.rev === 0) pushChanges(id, link);
      else if (isNotFound(await transport.get(link.cloudId)))
        await session.unlink(id, { isCloudDeleted: true });
      return;
    }
    if (!local.entry(id) || session.isBusy(id)) return;
    const state = await judge(id, link, cloud);
    if (state === 'dirty') pushChanges(id, link);
    else if (state === 'synced') setStatus(id, settledStatus(link));
    else if (statusOf(id)?.status !== 'downloading') setStatusUnlessUploading(id, { status: state });
    // A conflict gets no pull here, just its badge: the question is left to the opening of the
    // project.
    if (state === 'cloudNewer') queuePull(id, cloud.rev);
  }

  async function refreshAll(force = false): Promise<void> {
    if (!force && Date.now() - refreshedAt < refreshPauseMs) return;
    // Set before the first wait, so that a second unforced call during a slow sweep returns at
    // once. A sweep that fails counts as well, and the next unforced one waits 30 seconds.
    refreshedAt = Date.now();
    if ((await session.ownLinks()).length === 0) return;
    await adoptCloudNames(session).catch(error => log.warn('项目名同步失败', error));
    const listed = await transport.list();
    // Read anew: they may have been pushed or unlinked while the list was on its way.
    const links = await session.ownLinks();
    if (!listed.ok) {
      // An unreachable cloud says nothing about an upload in progress, whose badge stays.
      const shown = links.filter(([id]) => !session.isUploading(id));
      return session.setStatuses(shown.map(([id]) => [id, { status: 'unknown' }]));
    }
    const views = new Map(listed.data.items.map(view => [view.id, view]));
    // Taken after the names were adopted, so that the save times compared below include that
    // change.
    const entries = new Map(local.list().map(entry => [entry.id, entry]));
    // Nearly all of them, nearly always: whoever has thousands of projects must not notice that they are looked at.
    const isAtRest = ([id, link]: (typeof links)[number]) => {
      const [view, entry] = [views.get(link.cloudId), entries.get(id)];
      return view && entry && !session.isBusy(id) && compareSyncState(link, entry, view.rev) === 'synced';
    };
    const resting = new Map(links.filter(isAtRest));
    session.setStatuses([...resting].map(([id, link]) => [id, settledStatus(link)]));
    for (const [id] of links) {
      // Those before it in the loop may have taken long, so the link is read again just before
      // use. A failure is logged for its project, and the loop goes on.
      const link = resting.has(id) ? undefined : await session.ownLink(id);
      if (link)
        await refresh(id, link, views.get(link.cloudId)).catch(error => log.warn('检查项目失败', id, error));
    }
  }

  /** Without `holdsLock` another window writes the project, and only the badge follows the cloud. */
  async function beforeOpen(id: string, holdsLock: boolean): Promise<void> {
    const link = await session.links.get(id);
    if (!link) return holdsLock ? repairAtOpen(session, id) : undefined;
    if (link.owner !== session.owner) return;
    const cloud = await transport.get(link.cloudId, quickMs);
    // The session may have ended while the request was under way.
    if (!session.isRunning()) return;
    if (isNotFound(cloud) && link.rev > 0) return session.unlink(id, { isCloudDeleted: true });

    // A project that counts as backed up goes the way of 'cloudNewer' without a judgement, so the
    // user isn't asked. A failed request makes the state false, which leads past the pull to the
    // repair and the badges below.
    const state = cloud.ok && (conflicts.isBackedUp(id) ? 'cloudNewer' : await judge(id, link, cloud.data));
    if (state === 'cloudNewer' || state === 'conflict') {
      if (!holdsLock) setStatusUnlessUploading(id, { status: state });
      else if (state === 'conflict') await conflicts.ask(id, link.cloudId, false);
      else {
        await pullIntoLinked(session, id, link.cloudId);
        await conflicts.completeCopy(id).catch(error => log.error('副本未能补全', id, error));
      }
      return;
    }
    if (holdsLock) await repairAtOpen(session, id);
    if (state === 'synced') setStatus(id, settledStatus(link));
    else if (state === 'dirty' || isNotFound(cloud)) pushChanges(id, link);
    else setStatusUnlessUploading(id, { status: 'unknown' });
  }

  async function checkRemote(id: string): Promise<RemoteCheck> {
    // Asked before and after the request, because an edit or a pull can begin in between.
    const isLeftAlone = () => !session.isRunning() || session.isBusy(id) || marks.isProjectSyncDeferred(id);
    const link = await session.ownLink(id);
    if (!link?.rev || isLeftAlone()) return 'skip';
    const cloud = await transport.get(link.cloudId, quickMs);
    if (!cloud.ok || isLeftAlone()) return 'skip';
    const state = await judge(id, link, cloud.data);
    if (state === 'synced' || state === 'dirty') return 'same';
    const { status, error } = statusOf(id) ?? {};
    // A conflict whose save time is still the one noted at the last sync doesn't push; it gets its
    // badge and is answered as 'newer'.
    if (state === 'conflict' && savedAtOf(local.entry(id), link) !== link.localSavedAtAtSync) {
      // The push is refused, and that asks the user.
      if (!link.lastError && !(status === 'syncing' && error)) void pusher.pushNow(id);
      return 'conflict';
    }
    if (status !== 'failed') setStatusUnlessUploading(id, { status: state });
    return 'newer';
  }

  return { refreshAll, beforeOpen, checkRemote };
}
