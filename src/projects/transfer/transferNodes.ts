import { codedError } from '@/common/errors';
import { createLog } from '@/common/log';
import { projectCloudSync } from '../cloudSync';
import { indexMirror } from '../lists/indexMirror';
import { readProjectsList } from '../lists/projectLists';
import { borrowProjectLock } from '../open/tabLock';
import { projectManager, projectPackages } from '../services';
import {
  crossProject,
  type TransferCollaborators,
  type TransferRequest,
  type TransferResult,
} from './crossProject';

const log = createLog('crossProject');

const collaborators: TransferCollaborators = {
  load: id => projectManager.loadProject(id, { adoptRev: true, writable: false }),
  async save(id, content) {
    const { projectData } = await projectManager.saveProjectLocal(id, content);
    // They are safe on this device, and go up with the next try.
    await projectManager
      .pushProjectToCloud(id, projectData)
      .catch(error => log.warn('已存本机，上云稍后重试', id, error));
  },
  list: readProjectsList,
  persistList: indexMirror.persistProjectsIndex,
  migrateMedia: projectPackages.migrateNodesAcrossProjects,
};

/** No tab opens the target for writing, and the sync leaves it alone, until the nodes are in it. */
export async function transferNodesToProject(request: TransferRequest): Promise<TransferResult> {
  const id = request.targetProjectId;
  if (projectCloudSync.isBusy(id)) return { ok: false, error: '目标项目正在同步，请稍后再试' };
  const result = await borrowProjectLock(id, () =>
    projectCloudSync.hold(id, () => crossProject(request, collaborators)),
  );
  if (!result) throw codedError('TARGET_LOCKED', '目标项目正在另一个标签页编辑');
  projectCloudSync.onLocalSaved(id);
  return result;
}
