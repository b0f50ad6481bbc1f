import { errorMessage } from '@/common/errors';
import { toast } from '@/kit/dialogs/toast';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { markProjectUnsynced } from '@/storage/projects/unsyncedMarks';
import { isConflict } from '../bodies/projectMirror';
import { addLeaveGuard } from '../leaving/leaveGuards';
import { neighbours } from '../neighbours';
import { currentProject, showSaveStatus } from '../open/openProject';
import type { StudioProject } from '../records';
import type { ProjectSaver } from '../saveProject';
import { askConflictChoice } from './conflictChoice';
import { createPushQueue } from './pushQueue';
import { describeSaveFailure } from './saveError';

/** Puts a conflict off: both versions stay as they are, and the project asks again when it opens. */
export function deferConflict(projectId: string) {
  projectSyncMarks.markProjectSyncDeferred(projectId);
  markProjectUnsynced(projectId, Date.now());
}

function describeFailure(error: unknown): { text: string; isOutage: boolean } {
  const message = errorMessage(error);
  if (/超时|time ?out|timed ?out/i.test(message))
    return { text: '网络超时，已保存在本机，稍后自动重试', isOutage: true };
  if (/Failed to fetch|NetworkError|Load failed/i.test(message))
    return { text: '网络不可用，已保存在本机，联网后自动上传', isOutage: true };
  return { text: describeSaveFailure(error), isOutage: false };
}

interface Collaborators extends Pick<ProjectSaver, 'pushProjectToCloud'> {
  /** The end of the saves on this device that have begun. */
  untilSaved(): Promise<unknown> | undefined;
}

/** Browser edition: brings saved projects into the cloud, and has the user decide when it holds a newer version. */
export function createCloudPush({ pushProjectToCloud, untilSaved }: Collaborators) {
  let isAsking = false;
  let isGivingWay = false;
  /** What the user has heard of each project since it last got through: what isn't in the cloud is saved again and again. */
  const told = new Map<string, string>();

  function reportFailure(projectId: string, error: unknown) {
    const { text, isOutage } = describeFailure(error);
    if (!isOutage) showSaveStatus('error', 5000);
    // On a shaky line requests fail now at once, now after a while: that is one outage.
    const topic = isOutage ? '' : text;
    if (told.get(projectId) === topic) return;
    told.set(projectId, topic);
    if (isOutage) toast.warning(text);
    else toast.error(text);
  }

  async function takeCopy(projectId: string, choice: 'reload' | 'fork') {
    // A save that ends later would have the project count as changed, and the cloud's version wouldn't be loaded.
    await untilSaved();
    if (choice === 'reload') await neighbours.reloadAfterSaveConflict(projectId);
    else await neighbours.forkCurrentProjectAsNew();
  }

  async function giveWay(projectId: string, choice: 'reload' | 'fork') {
    isGivingWay = true;
    const taken = takeCopy(projectId, choice);
    const letGo = addLeaveGuard({
      save: async () => {},
      async leave() {
        toast.info('正在保存本机版本的副本，完成后离开');
        await taken.catch(() => {});
        return true;
      },
    });
    try {
      await taken;
    } finally {
      letGo();
      isGivingWay = false;
    }
  }

  async function settleConflict(projectId: string) {
    showSaveStatus('idle');
    const choice = await askConflictChoice();
    if (choice === 'defer') deferConflict(projectId);
    else await giveWay(projectId, choice);
  }

  async function push(projectId: string, record: StudioProject): Promise<boolean> {
    try {
      await pushProjectToCloud(projectId, record);
      told.delete(projectId);
      return true;
    } catch (error) {
      if (!isConflict(error)) {
        reportFailure(projectId, error);
        return false;
      }
    }
    if (currentProject()?.id !== projectId) {
      deferConflict(projectId);
      const name = record.projectName || '未命名项目';
      toast.warning(`「${name}」与云端有冲突，改动只存在本机；重新打开它处理冲突`);
      return false;
    }
    isAsking = true;
    try {
      await settleConflict(projectId);
    } finally {
      queue.drop(projectId);
      isAsking = false;
    }
    return false;
  }

  const queue = createPushQueue(push);
  return {
    /**
     * Answers whether the cloud has this record or a newer one. While the user is asked, it stays on this device, and
     * nobody waits: the answer may need what is being saved.
     */
    add: async (projectId: string, record: StudioProject): Promise<boolean> =>
      !isAsking && queue.add(projectId, record),
    /** The user has answered, and another version is about to take the canvas. */
    isGivingWay: () => isGivingWay,
  };
}
