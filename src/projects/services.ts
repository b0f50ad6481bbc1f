import { createNodeUpdater } from '@/canvas/model/nodeUpdates';
import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { assetManager, databaseManager } from '@/storage/services';
import { createJsonExport, createPackageExport } from './actions/exportOpenProject';
import { createListActions } from './actions/listActions';
import { createNewProjects } from './actions/newProjects';
import { createBodyWriter } from './bodies/bodyWriter';
import { createLocalBodies } from './bodies/localBodies';
import { createProjectMirror } from './bodies/projectMirror';
import { createStoredProjects } from './lists/storedProjects';
import { createProjectOpener } from './open/projectOpener';
import { createProjectPackages } from './packages/projectPackages';
import { createProjectManager } from './projectManager';
import { createEmbeddedMediaStore } from './saving/embeddedMedia';
import { createSaveCurrentProject } from './saving/saveCurrentProject';
import { createSaveSoon } from './saving/saveSoon';
import { type NodeWrite, nodeWrites } from './work/nodeWrites';
import { createPageNodeWork } from './work/pageNodeWork';

/** The page's projects: one instance of each service. */
const bodyWriter = createBodyWriter(databaseManager);
const bodies = createLocalBodies(databaseManager, bodyWriter);
const mirror = createProjectMirror(bodyWriter);
const persistMedia = createEmbeddedMediaStore(assetManager);
const manager = createProjectManager({
  bodies,
  mirror,
  persistMedia,
  keepLocalVersion: async projectId =>
    (await import('./cloud/pull/keepLocalVersion')).keepLocalVersion(projectId),
  onStored: (projectId, nodes) => nodeWork.confirmSaved(projectId, nodes),
});
const stored = createStoredProjects({ bodies, mirror });
const packages = createProjectPackages({ ...manager, assets: assetManager });
const save = createSaveCurrentProject(manager);

const { saveSoon, saveDue } = createSaveSoon(save);

/** For other rooms, nodeWork.ts hands this on. */
export const nodeWork = createPageNodeWork(saveSoon);

nodeWork.registerNodeWork(nodeWrites);

/** Keeps a finished result for a node that can't be written now. Without its project, any that has the node counts. */
export function recordMissedWrite(
  nodeId: string,
  patch: NodeWrite['patch'],
  { projectId = '', startedAt = Date.now() } = {},
): void {
  void nodeWork.landOutcome(nodeWrites, { projectId, nodeId }, { patch, startedAt });
}

/** For whoever has something new for a node, wherever its project is. */
export const updateNodeData = createNodeUpdater({
  document: openDocument,
  isReadonly: peekCanvasReadonly,
  recordMissedWrite,
});

export {
  manager as projectManager,
  mirror as projectMirror,
  packages as projectPackages,
  persistMedia as persistEmbeddedMedia,
  save as saveCurrentProject,
  saveSoon,
  stored as storedProjects,
};

/** What the home and the editor do with projects. Each tells the user itself when it fails. */
export const projectActions = {
  ...createProjectOpener({ manager, saveDue }),
  ...createNewProjects({ manager, packages }),
  ...createListActions({ manager, persistMedia, forgetWork: nodeWork.forgetProject }),
  handleExportProject: createJsonExport({ manager, save }),
  handleExportProjectPackage: createPackageExport({ packages, save }),
};

export type ProjectActions = typeof projectActions;
