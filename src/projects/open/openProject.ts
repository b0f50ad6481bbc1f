import { create } from 'zustand';
import type { CanvasConnection, CanvasNode } from '@/canvas/model/records';
import type { SavedBy } from '@/common/projectVersions';
import { toast } from '@/kit/dialogs/toast';
import type { ProjectCut, ProjectListEntry } from '@/storage/projects/records';

export type SaveStatus = 'idle' | 'saving' | 'saved' | 'error';

/** As long as the canvas holds these very lists, there is nothing to save. A new record with each load. */
export interface LoadBaseline {
  projectId: string;
  nodes: CanvasNode[];
  connections: CanvasConnection[];
  /** Opening has mended or completed the project, so it is to be saved once. */
  mustSave: boolean;
}

export interface OpenProjectState {
  /** The project whose canvas `openDocument` holds; null while the home shows. */
  project: ProjectListEntry | null;
  baseline: LoadBaseline | null;
  /** The project's cut as its body names it. The editor may have gone on since. */
  cut: ProjectCut | undefined;
  /** The saves that the canvas goes back on, as it was loaded. */
  savedBy: SavedBy | undefined;
  /** Another version has been stored since the canvas was loaded: saving the canvas would erase it. */
  isOutdated: boolean;
  /** A project is being loaded. */
  isOpening: boolean;
  isExporting: boolean;
  saveStatus: SaveStatus;
}

export const useOpenProject = create<OpenProjectState>()(() => ({
  project: null,
  baseline: null,
  cut: undefined,
  savedBy: undefined,
  isOutdated: false,
  isOpening: false,
  isExporting: false,
  saveStatus: 'idle',
}));

export const currentProject = (): ProjectListEntry | null => useOpenProject.getState().project;

/** For work that took its time: what it has made belongs to no other project than the one that it began in. */
export const leftOriginProject = (originId: string | undefined) => currentProject()?.id !== originId;

/**
 * Whether the user has left the project that something was made for. Tells him what he misses there, in place of the toast
 * with this id if there is one.
 */
export function hasLeftProject(originId: string | undefined, label: string, toastId?: string): boolean {
  const hasLeft = leftOriginProject(originId);
  if (hasLeft) toast.warning(`已离开原项目，${label}没有插入画布`, { id: toastId });
  return hasLeft;
}

/** Changes what the screens know of the open project, if it is this one. */
export function patchOpenProject(projectId: string, patch: Partial<ProjectListEntry>): void {
  const project = currentProject();
  if (project?.id === projectId) useOpenProject.setState({ project: { ...project, ...patch } });
}

let statusTimer: ReturnType<typeof setTimeout> | undefined;

/** With a time, the status ends by itself. */
export function showSaveStatus(saveStatus: SaveStatus, ms?: number): void {
  clearTimeout(statusTimer);
  useOpenProject.setState({ saveStatus });
  if (ms !== undefined) statusTimer = setTimeout(() => useOpenProject.setState({ saveStatus: 'idle' }), ms);
}
