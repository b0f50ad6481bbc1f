/*
 * Creates the links between projects here and in the cloud, and the local copies that go with
 * them. Uploading picks a cloud id and a base revision, stores the link and then pushes;
 * downloading picks a local id, pulls under the project's lock and then links, unless the result
 * is a separate copy. Before either direction overwrites a version on the user's word, that
 * version is kept as a project of its own, and a failed backup stops the overwriting.
 */
import { toAssetUrl } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { isRecordId } from '@/common/recordId';
import { cloudBackupName, newProjectId } from '../names';
import { readCloudNames } from './cloudNames';
import { relink } from './pull/linkedPull';
import { copyLocalVersion } from './pull/localCopies';
import { pullCloudProject } from './pull/pullCloudProject';
import type { ProjectPusher } from './push/pusher';
import {
  type CloudProjectEntry,
  type Decide,
  failure,
  isNotFound,
  type Progress,
  type ProjectStorageResult,
} from './records';
import type { SyncSession } from './session';

const log = createLog('projectCloudSync');

/** How projects get their links: from this device into the cloud, or from the cloud to this device. */
export function createLinking(
  session: SyncSession,
  pusher: ProjectPusher,
  beforeOpen: (id: string, holdsLock: boolean) => Promise<void>,
) {
  const { owner, links, transport, local, toast } = session;

  async function retry(id: string): Promise<void> {
    // No save has the time -1, so the project counts as changed since the last sync. The undefined
    // error is removed from the link; left there, it would keep the checks from pushing.
    await links.patch(id, { lastError: undefined, localSavedAtAtSync: -1 });
    await pusher.pushNow(id, { force: true });
  }

  /** Keeps the cloud's version as a project of this device. Answers the revision that was kept. */
  async function backUpCloudVersion(cloudId: string): Promise<number | undefined> {
    try {
      const copyName = (name: string) => cloudBackupName(name, new Date());
      const answer = await pullCloudProject(session, newProjectId(), cloudId, { copyName });
      // Thrown so that a refused pull and a broken one end alike: logged, with undefined as the
      // answer.
      if (!answer.ok) throw new Error(answer.code);
      toast.success(`云端版本已备份为「${answer.data.name}」`);
      return answer.data.rev;
    } catch (error) {
      log.warn('备份云端版本失败', error);
      return undefined;
    }
  }

  /** Which cloud project the first push writes, on which revision. Nothing when there is to be none. */
  async function findCloudPlace(id: string, decide: Decide) {
    // The project keeps its id in the cloud where that is a valid record id; otherwise it gets a
    // new one, and the link connects the two.
    const cloudId = isRecordId(id) ? id : newProjectId();
    const cloud = await transport.get(cloudId);
    if (isNotFound(cloud)) return { cloudId, rev: 0 };
    if (!cloud.ok) return void toast.error('同步失败：网络异常，请稍后重试');
    const choice = await decide('cloudExists', cloud.data.name);
    if (choice === 'cancel') return undefined;
    if (choice === 'copy') return { cloudId: newProjectId(), rev: 0 };
    // The push builds on the revision that was backed up, not on the one seen before the question.
    // If revision 4 arrived while the user was thinking, 4 is what was kept and what gets
    // replaced.
    const rev = await backUpCloudVersion(cloudId);
    return rev === undefined ? void toast.error('云端版本备份失败，未覆盖云端') : { cloudId, rev };
  }

  async function syncToCloud(id: string, decide: Decide): Promise<void> {
    const link = await links.get(id);
    if (link)
      return link.owner === owner ? retry(id) : toast.error('该项目已由其他账号同步，不能同步到当前账号');
    const place = await findCloudPlace(id, decide);
    // The user may have taken long to answer, and the session may have ended by then.
    if (!place || !session.isRunning()) return;
    // The link must be there first, as the push is told nothing but the local id.
    await links.put(id, { owner, ...place, syncedAt: 0, localSavedAtAtSync: -1 });
    await pusher.pushNow(id);
  }

  /** Where this device has its copies of cloud projects. */
  async function readPlaces() {
    // The table has the links of other accounts too, whereas `linked` holds this account's, turned
    // round to lead from cloud id to local id. Both are read once, and the returned function looks
    // up many projects in them.
    const table = await links.all();
    const linked = new Map((await session.ownLinks()).map(([id, { cloudId }]) => [cloudId, id]));
    return (cloudId: string) => {
      const isTrashed = local.isTrashed(linked.get(cloudId) ?? cloudId);
      const bound = linked.has(cloudId) && !isTrashed;
      // Without a link, a project here under the same id still counts as present: it yields
      // `bound` false with a `localId`, and a download then asks before it replaces anything.
      const localId = (bound && linked.get(cloudId)) || local.entry(cloudId)?.id || null;
      // The id is taken by something that must not be overwritten: a project in the recycle bin,
      // or one linked by another account or to another cloud project.
      return { bound, localId, copyOnly: !bound && (isTrashed || Object.hasOwn(table, cloudId)) };
    };
  }

  async function listCloud(): Promise<ProjectStorageResult<CloudProjectEntry[]>> {
    const listed = await transport.list();
    if (!listed.ok) return listed;
    const placeOf = await readPlaces();
    const names = await readCloudNames(transport);
    const data = listed.data.items.map((view): CloudProjectEntry => {
      const place = placeOf(view.id);
      const thumbnail = view.thumbnailHash ? toAssetUrl(view.thumbnailHash) : null;
      // The index knows the latest name; the view has the one that came with the last commit.
      const name = names.get(view.id)?.name ?? view.name;
      return { ...view, ...place, name, thumbnail, label: place.localId ? '已在本机' : '未下载' };
    });
    return { ok: true, data };
  }

  /** Answers the project's id on this device; null when the user has thought better of it. */
  async function download(
    { id: cloudId, name }: Pick<CloudProjectEntry, 'id' | 'name'>,
    decide: Decide,
    onProgress?: Progress,
  ): Promise<ProjectStorageResult<string | null>> {
    const { bound, localId, copyOnly } = (await readPlaces())(cloudId);
    if (bound && localId) {
      // What is already linked here isn't downloaded again but brought up to date as at an
      // opening.
      await local.withLock(localId, () => beforeOpen(localId, true));
      return { ok: true, data: local.entry(localId)?.id ?? null };
    }
    // With nothing here under that id there is nothing to lose, so 'overwrite' needs no question.
    const choice = copyOnly ? 'copy' : localId ? await decide('localExists', name) : 'overwrite';
    if (choice === 'cancel') return { ok: true, data: null };
    const isCopy = choice === 'copy';
    // The id becomes the name of a file.
    const id = isCopy || !isRecordId(cloudId) ? newProjectId() : cloudId;

    /** A project that is listed may have lost its body: the download brings it back. */
    async function keepOwnVersion() {
      // For a copy the id is new, nothing loads under it, and the write may go ahead. False, when
      // no copy could be made, keeps the pull from writing.
      if (!localId || !(await local.load(id))) return true;
      const copy = await copyLocalVersion(session, id);
      if (copy) toast.success(`本机版本已备份为「${copy.name}」`);
      return copy !== undefined;
    }
    async function pull(): Promise<ProjectStorageResult<string>> {
      const answer = await pullCloudProject(session, id, cloudId, {
        onProgress,
        beforeWrite: keepOwnVersion,
        ...(isCopy && { copyName: (same: string) => same }),
      });
      if (!answer.ok) return answer;
      // A copy stays without a link: it is a project of this device alone.
      if (!isCopy) await relink(session, id, cloudId, answer.data);
      return { ok: true, data: id };
    }
    return (await local.withLock(id, () => session.hold(id, pull))) ?? failure('PROJECT_LOCKED');
  }

  return { syncToCloud, retry, listCloud, download };
}
