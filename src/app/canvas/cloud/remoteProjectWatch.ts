import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { RemoteCheck } from '@/projects/cloud/checks';
import type { ProjectSyncMarks } from '@/storage/projects/syncMarks';

const log = createLog('remoteProjectWatch');

export interface RemoteWatchOptions {
  projectId: string;
  isCurrent(): boolean;
  /** How the cloud's version stands to the stored one; `rev` where the edition tells it. */
  compare(): Promise<{ state: RemoteCheck; rev?: number }>;
  /** Browser edition: own changes show as a conflict only when they are saved. */
  savesBeforeMarking: boolean;
  hasUnsavedChanges(): boolean;
  /** True when nothing is left unsaved. */
  saveChanges(): Promise<boolean>;
  reopen(): Promise<unknown>;
  marks: ProjectSyncMarks;
  /** A newer version is loaded at once instead of being announced. */
  isAutomatic?(): boolean;
}

/** Finds out whether another device has saved the open project. */
export function createRemoteProjectWatch({
  projectId: id,
  isCurrent,
  compare,
  savesBeforeMarking,
  hasUnsavedChanges,
  saveChanges,
  reopen,
  marks,
  isAutomatic = () => false,
}: RemoteWatchOptions) {
  let reloadedRev = -1;

  async function reloadIfNewer() {
    const { state, rev = 0 } = await compare();
    if (state === 'skip') return;
    if (state !== 'newer') reloadedRev = -1;
    else if (rev > reloadedRev && isCurrent() && isAutomatic() && !hasUnsavedChanges()) {
      reloadedRev = rev;
      await reopen();
    }
  }

  const isStillNewerOnceSaved = async () =>
    (await saveChanges()) &&
    isCurrent() &&
    !marks.isProjectSyncDeferred(id) &&
    (await compare()).state === 'newer';

  async function markIfNewer() {
    if (marks.isProjectSyncDeferred(id)) return;
    const { state } = await compare();
    if (state === 'skip' || !isCurrent()) return;
    if (state !== 'newer') return marks.clearProjectRemoteNewer(id);
    if (marks.isProjectRemoteNewer(id) || (savesBeforeMarking && !(await isStillNewerOnceSaved()))) return;
    if (isCurrent()) marks.markProjectRemoteNewer(id);
  }

  async function loadLatest() {
    marks.clearProjectRemoteNewer(id);
    if (await saveChanges()) return isCurrent() && reopen();
    // A save that has met the newer version has had the user settle that.
    if (!isCurrent() || !hasUnsavedChanges() || marks.isProjectSyncDeferred(id)) return;
    marks.markProjectRemoteNewer(id);
    toast.warning('有改动还没保存上，未加载最新版本');
  }

  return {
    check: () =>
      (isAutomatic() ? reloadIfNewer() : markIfNewer()).catch(error =>
        log.warn('检查云端更新失败', id, error),
      ),
    async loadLatest(projectId: string): Promise<void> {
      if (projectId === id && isCurrent()) await loadLatest().catch(error => log.warn('加载最新失败', error));
    },
  };
}
