import { codedError } from '@/common/errors';
import { createLog } from '@/common/log';
import { clearProjectUnsynced, hasUnsyncedLocalCopy } from '@/storage/projects/unsyncedMarks';
import { isConflict } from '../bodies/projectMirror';
import { projectCloudSync } from '../cloudSync';
import { indexMirror } from '../lists/indexMirror';
import { readProjectsList } from '../lists/projectLists';
import { currentProject } from '../open/openProject';
import { borrowProjectLock } from '../open/tabLock';
import { projectManager, projectPackages } from '../services';
import { heldLocks, workOfLock } from '../work/soleWork';
import {
  crossProject,
  type TransferCollaborators,
  type TransferRequest,
  type TransferResult,
} from './crossProject';

const log = createLog('crossProject');

const collaborators: TransferCollaborators = {
  // The project's revision is recorded: a save that can't be uploaded at once builds on that later.
  load: id => projectManager.loadProject(id, { adoptRev: true, writable: true, savesItself: true }),
  async save(id, content) {
    const isWaiting = hasUnsyncedLocalCopy(id);
    const before = await projectManager.readLocalCopy(id);
    const { projectData } = await projectManager.saveProjectLocal(id, content);
    try {
      await projectManager.pushProjectToCloud(id, projectData);
    } catch (error) {
      // The nodes are safe on this device, and go up with the next try.
      if (!isConflict(error)) return log.warn('已存本机，上云稍后重试', id, error);
      // Another device has changed the project, and its version may be the one that stays: the nodes don't leave their own.
      if (before) await projectManager.saveProjectLocal(id, before);
      if (!isWaiting) clearProjectUnsynced(id);
      throw error;
    }
  },
  list: readProjectsList,
  persistList: indexMirror.persistProjectsIndex,
  migrateMedia: projectPackages.migrateNodesAcrossProjects,
  async nodesAtWork() {
    const projectId = currentProject()?.id;
    const work = (await heldLocks(navigator.locks)).map(workOfLock);
    return new Set(work.flatMap(piece => (piece && piece.projectId === projectId ? piece.nodeId : [])));
  },
};

/** No tab opens the target for writing, and the sync leaves it alone, until the nodes are in it. */
export async function transferNodesToProject(request: TransferRequest): Promise<TransferResult> {
  const id = request.targetProjectId;
  if (projectCloudSync.isBusy(id)) return { ok: false, error: '目标项目正在同步，请稍后再试' };
  const result = await borrowProjectLock(id, async () => {
    // What another device has saved comes first, or the nodes would end up in a version that gives way.
    await projectCloudSync.beforeOpen(id, true).catch(error => log.warn('云端检查失败，转入本机版本', error));
    return projectCloudSync.hold(id, () => crossProject(request, collaborators));
  });
  if (!result) throw codedError('TARGET_LOCKED', '目标项目正在另一个标签页编辑');
  projectCloudSync.onLocalSaved(id);
  return result;
}
