import { userService } from '@/account/userService';
import type { DocumentStore } from '@/canvas/model/documentStore';
import { ledgerPctBp } from '@/canvas/model/originality/ledger';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import type { ProjectListEntry } from '@/storage/projects/records';
import { projectCloudSync } from '../cloudSync';
import type { IndexMirror } from '../lists/indexMirror';
import { coverOf } from '../lists/projectCover';
import { readProjectsList } from '../lists/projectLists';
import { currentProject, patchOpenProject, showSaveStatus, useOpenProject } from '../open/openProject';
import type { StudioProject } from '../records';
import type { LocalSave, ProjectSaver } from '../saveProject';
import { applyMediaWriteback } from './mediaWriteback';
import { createCloudPush } from './pushSavedProject';

const log = createLog('saveCurrentProject');

export interface SaveOptions {
  /** Also draws the list of projects anew, not only what is stored of it. Default true. */
  updateProjectListState?: boolean;
}

/**
 * Saves the open project. Calls during a save share one further save. True when it was saved, and also for a project
 * that may not be written now; false when it was not, which the user has then read.
 */
export type SaveCurrentProject = (options?: SaveOptions) => Promise<boolean>;

interface Collaborators {
  document: DocumentStore;
  manager: ProjectSaver;
  index: Pick<IndexMirror, 'persistProjectsIndex'>;
}

/** What one pass came to. A push goes on after it. */
interface Pass {
  isSaved: boolean;
  pushed?: Promise<boolean>;
}

export function createSaveCurrentProject({ document, manager, index }: Collaborators): SaveCurrentProject {
  const cloud = createCloudPush(manager);
  let running: Promise<Pass> | undefined;
  let saveAgain = false;
  let showsList = false;

  /** The canvas names the new files too. That is no change of the user's, so it must not cause another save. */
  function writeMediaBack(
    projectId: string,
    saved: Pick<StudioProject, 'nodes' | 'connections'>,
    writeback: LocalSave['mediaWriteback'],
  ) {
    if (writeback.size === 0 || currentProject()?.id !== projectId) return;
    const nodes = applyMediaWriteback(document.nodes, writeback);
    const { connections } = document;
    if (document.nodes === saved.nodes && connections === saved.connections) {
      useOpenProject.setState({ baseline: { projectId, nodes, connections, mustSave: false } });
    }
    document.setNodes(nodes);
  }

  function updateList(
    project: ProjectListEntry,
    { nodes, originality, timestamp }: StudioProject,
    isShown: boolean,
  ) {
    const originalityPctBp = ledgerPctBp(originality);
    const update = (entry: ProjectListEntry): ProjectListEntry => {
      const cover = entry.coverPinned ? undefined : coverOf(nodes);
      return {
        ...entry,
        lastModified: timestamp,
        nodeCount: nodes.length,
        systemId: entry.systemId || project.systemId || originality?.systemId || '',
        ...(originalityPctBp !== undefined && { originalityPctBp }),
        ...(cover && { thumbnail: cover }),
      };
    };
    index.persistProjectsIndex(
      readProjectsList().map(entry => (entry.id === project.id ? update(entry) : entry)),
      isShown,
    );
    patchOpenProject(project.id, update(project));
  }

  async function saveOnce(isListShown: boolean): Promise<Pass> {
    // All of one moment: during the save another project may open.
    const project = currentProject();
    const { nodes, connections, originality } = document;
    if (!project) {
      showSaveStatus('error', 4000);
      toast.error('保存失败：当前没有可保存的项目');
      log.error('No current project');
      return { isSaved: false };
    }
    showSaveStatus('saving');
    try {
      const { projectData, mediaWriteback } = await manager.saveProjectLocal(project.id, {
        nodes,
        connections,
        projectName: project.name,
        originality: originality ?? undefined,
      });
      writeMediaBack(project.id, { nodes, connections }, mediaWriteback);
      updateList(project, projectData, isListShown);
      projectCloudSync.onLocalSaved(project.id);
      showSaveStatus('saved', 1600);
      const isWeb = platformHost.kind === 'web';
      return { isSaved: true, ...(isWeb && { pushed: cloud.add(project.id, projectData) }) };
    } catch (error) {
      log.error(project.id, error);
      showSaveStatus('error', 5000);
      toast.error(`保存失败：${errorMessage(error, '未知错误')}`, 5000);
      return { isSaved: false };
    }
  }

  function saveNext(): Promise<Pass> {
    const isListShown = showsList;
    saveAgain = false;
    showsList = false;
    return saveOnce(isListShown);
  }

  /** One more save for all calls that came during the last one. */
  async function saveUntilCurrent(): Promise<Pass> {
    let pass = await saveNext();
    while (saveAgain) {
      const isAsked = cloud.openQuestion() !== undefined;
      if (isAsked) saveAgain = false;
      pass = isAsked ? { isSaved: false } : await saveNext();
    }
    running = undefined;
    return pass;
  }

  return async function saveCurrentProject({ updateProjectListState = true } = {}) {
    if (isCanvasReadonly()) return true;
    if (platformHost.kind === 'web' && !userService.getCurrentUser()) return false;
    const projectId = currentProject()?.id;
    if (projectId !== undefined && projectCloudSync.isBusy(projectId)) return true;
    const question = cloud.openQuestion();
    if (question) {
      await question;
      return false;
    }
    showsList ||= updateProjectListState;
    if (running) saveAgain = true;
    else running = saveUntilCurrent();
    const { isSaved, pushed } = await running;
    return pushed ?? isSaved;
  };
}
