/*
 * Connects the cloud sync with the projects and the editor of this device. One object reads and
 * writes stored bodies, list entries and locks; the other gives access to the open canvas and
 * covers it during a change. They meet in the open project's `isOutdated` mark: a write from the
 * sync sets it, and from then on the canvas no longer counts as the current content.
 */
import { openDocument } from '@/canvas/model/openDocument';
import { projectReadonlyReason } from '@/canvas/model/readonlyState';
import { savesInBoth } from '@/common/projectVersions';
import { databaseManager } from '@/storage/services';
import { indexMirror } from '../lists/indexMirror';
import { listedProject, readProjectsList, readTrashedProjects } from '../lists/projectLists';
import { currentProject, patchOpenProject, useOpenProject } from '../open/openProject';
import { borrowProjectLock } from '../open/tabLock';
import { projectActions, projectManager } from '../services';
import { readInSlices } from './body/readInSlices';
import type { EditorHooks, LocalProjects } from './session';

/** Below this, reading a body takes the page less than starting a worker. */
const manyNodes = 500;

export const localProjects: LocalProjects = {
  list: readProjectsList,
  entry: listedProject,
  isTrashed: id => readTrashedProjects().some(project => project.id === id),

  async load(id) {
    // A project missing from the list counts as small and takes the plain path.
    const isLarge = (listedProject(id)?.nodeCount ?? 0) > manyNodes && !databaseManager.isFallbackMode();
    const stored = await (isLarge ? readInSlices(id) : projectManager.readLocalCopy(id));
    // Without a local copy in the database, the project manager's own loading is the last resort.
    return stored ?? projectManager.loadProject(id);
  },

  async write(id, content) {
    // The copy that gives way is in the cloud or has become a project of its own, and its file must give way too.
    const before = await projectManager.readLocalCopy(id);
    const savedBy = before ? savesInBoth(content, before) : content.savedBy;
    await projectManager.saveProject(id, { ...content, savedBy });
    // The canvas still shows what was there before this write, and must not be taken for the newer
    // content.
    if (currentProject()?.id === id) useOpenProject.setState({ isOutdated: true });
  },

  upsert(fields) {
    const blank = { name: '', lastModified: Date.now(), nodeCount: 0, systemId: '' };
    // Later spreads win: given fields over the listed entry, and that over the blanks. Renaming a
    // project of 12 nodes thus leaves its `nodeCount` at 12.
    const updated = { ...blank, ...listedProject(fields.id), ...fields };
    indexMirror.persistProjectsIndex([updated, ...readProjectsList()]);
    patchOpenProject(fields.id, fields);
    return updated;
  },

  withLock: (id, work) => borrowProjectLock(id, work, { waits: true }),
  // Web Locks reach across the windows of one origin, so work on one project runs one at a time in
  // all of them, while other projects aren't held up.
  inTurn: async (id, work) => navigator.locks.request(`tavrel-project-push:${id}`, work),
};

function shownCanvasOf(id: string) {
  const { project, cut } = useOpenProject.getState();
  const reason = projectReadonlyReason();
  // No canvas is given when another project is open, or when the project is read-only here for the
  // reason 'tab' or 'newer'.
  if (project?.id !== id || reason === 'tab' || reason === 'newer') return undefined;
  const { nodes, connections, originality } = openDocument;
  return { nodes, connections, originality: originality ?? undefined, cut };
}

export const editorHooks: EditorHooks = {
  canvasOf: id => (useOpenProject.getState().isOutdated ? undefined : shownCanvasOf(id)),
  shownCanvasOf,
  takeCutForCopy: async id => (await import('../cut/projectCuts')).takeCutForCopy(id),
  openProject: id => projectActions.handleOpenProject(id),
  async covered(work) {
    useOpenProject.setState({ isOpening: true });
    // Uncovers the canvas also when the work is rejected.
    return work().finally(() => useOpenProject.setState({ isOpening: false }));
  },
};
