import { userService } from '@/account/userService';
import { hasLostSession, isStranger } from '@/account/webSession';
import type { DocumentStore } from '@/canvas/model/documentStore';
import { noteOwnWrite } from '@/canvas/model/history/ownWrites';
import { openDocument } from '@/canvas/model/openDocument';
import { ledgerPctBp } from '@/canvas/model/originality/ledger';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { createLog } from '@/common/log';
import type { SavedBy } from '@/common/projectVersions';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import type { ProjectCut, ProjectListEntry } from '@/storage/projects/records';
import { isSaveHeld, projectCloudSync } from '../cloudSync';
import { indexMirror } from '../lists/indexMirror';
import { coverOf } from '../lists/projectCover';
import { currentProject, patchOpenProject, showSaveStatus, useOpenProject } from '../open/openProject';
import type { StudioProject } from '../records';
import type { LocalSave, ProjectSaver } from '../saveProject';
import { createCloudPush } from './cloudPush';
import { applyMediaWriteback } from './mediaWriteback';
import { describeSaveFailure } from './saveError';

const log = createLog('saveCurrentProject');

export interface SaveOptions {
  /** Also draws the list of projects anew, not only what is stored of it. Default true. */
  updateProjectListState?: boolean;
  /** False when the save is needed on this device only: the upload may be slow, or ask the user. */
  awaitsCloud?: boolean;
}

/**
 * Saves the open project. Calls during a save share one further save. True when it was saved, and also for a project
 * that is read-only; false when it was not: the user has read why, or sees another version coming.
 */
export type SaveCurrentProject = (options?: SaveOptions) => Promise<boolean>;

/** The open project at one moment. The canvas never changes its lists in place. */
interface Snapshot extends Pick<DocumentStore, 'nodes' | 'connections' | 'originality'> {
  project: ProjectListEntry;
  cut: ProjectCut | undefined;
  savedBy: SavedBy | undefined;
}

/** How a save ended. Its push goes on afterwards. */
interface Outcome {
  isSaved: boolean;
  pushed?: Promise<boolean>;
}

export function createSaveCurrentProject(manager: ProjectSaver): SaveCurrentProject {
  const cloud = createCloudPush({ ...manager, untilSaved: () => running });
  const isHeld = (projectId: string) => isSaveHeld(projectId) || cloud.isGivingWay();
  /** States whose save was asked for during another save, of each project the last. */
  const waiting = new Map<string, Snapshot>();
  let running: Promise<ReadonlyMap<string, Outcome>> | undefined;
  let showsList = false;

  /**
   * The canvas names the new files too. That is no change of the user's, so it must not cause another save; nor must what
   * has just been saved, except in the browser edition, where the cloud has yet to get it.
   */
  function writeMediaBack(
    projectId: string,
    saved: Pick<StudioProject, 'nodes' | 'connections'>,
    writeback: LocalSave['mediaWriteback'],
  ) {
    if (currentProject()?.id !== projectId) return;
    const nodes = applyMediaWriteback(openDocument.nodes, writeback);
    for (const [index, { id, data }] of openDocument.nodes.entries()) {
      const after = nodes[index]?.data;
      if (after && after !== data) noteOwnWrite(id, data, after);
    }
    const { connections } = openDocument;
    const isLatest = openDocument.nodes === saved.nodes && connections === saved.connections;
    if (isLatest && (writeback.size > 0 || platformHost.kind !== 'web')) {
      useOpenProject.setState({ baseline: { projectId, nodes, connections, mustSave: false } });
    }
    if (nodes !== openDocument.nodes) openDocument.setNodes(nodes);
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
    indexMirror.changeEntry(project.id, update, isShown);
    // The project may have another name by now.
    patchOpenProject(project.id, update(currentProject() ?? project));
  }

  async function save({ project, nodes, connections, originality, ...body }: Snapshot): Promise<Outcome> {
    const isListShown = showsList;
    showsList = false;
    showSaveStatus('saving');
    try {
      const { projectData, mediaWriteback } = await manager.saveProjectLocal(project.id, {
        nodes,
        connections,
        projectName: project.name,
        originality: originality ?? undefined,
        ...body,
      });
      writeMediaBack(project.id, { nodes, connections }, mediaWriteback);
      // The last save of a project may end on the home.
      updateList(project, projectData, isListShown || !currentProject());
      projectCloudSync.onLocalSaved(project.id);
      showSaveStatus('saved', 1600);
      const hasCloud = platformHost.kind === 'web' && !hasLostSession();
      return { isSaved: true, ...(hasCloud && { pushed: cloud.add(project.id, projectData) }) };
    } catch (error) {
      log.error(project.id, error);
      showSaveStatus('error', 5000);
      toast.error(describeSaveFailure(error), 5000);
      return { isSaved: false };
    }
  }

  async function saveWaiting() {
    const outcomes = new Map<string, Outcome>();
    // The loop also finds states that are added meanwhile.
    for (const [projectId, snapshot] of waiting) {
      waiting.delete(projectId);
      outcomes.set(projectId, isHeld(projectId) ? { isSaved: false } : await save(snapshot));
    }
    running = undefined;
    return outcomes;
  }

  return async function saveCurrentProject({ updateProjectListState = true, awaitsCloud = true } = {}) {
    if (isCanvasReadonly()) return true;
    // After a session that has ended, the changes wait on this device for its account.
    if (isStranger(userService.getCurrentUser())) return false;
    const project = currentProject();
    if (project && isHeld(project.id)) return false;
    if (!project) {
      showSaveStatus('error', 4000);
      toast.error('保存失败：当前没有可保存的项目');
      log.error('No current project');
      return false;
    }
    const { nodes, connections, originality } = openDocument;
    const { cut, savedBy } = useOpenProject.getState();
    waiting.set(project.id, { project, nodes, connections, originality, cut, savedBy });
    showsList ||= updateProjectListState;
    running ??= saveWaiting();
    const { isSaved = false, pushed } = (await running).get(project.id) ?? {};
    return (awaitsCloud && pushed) || isSaved;
  };
}
