import type { CanvasNode } from '@/canvas/model/records';
import { createSeams } from '@/common/seams';

/** What the projects room needs of later rooms and of later work. They hand it in at start-up. */
export interface ProjectNeighbours {
  /** Another project, or another version of the same, is on the canvas: overlays and tools of the last one close. */
  resetEditor(change: { isSameProject: boolean }): void;

  /** The cloud has another version of the open project. Each opens a project when it is done. */
  reloadAfterSaveConflict(projectId: string): Promise<unknown>;
  forkCurrentProjectAsNew(): Promise<unknown>;

  /** Generations of the project that is left can't report their end any more. */
  settleStaleTaskTelemetry(nodes: readonly CanvasNode[]): void;

  /** The video editor keeps a record under the project's id. */
  deleteCutProject(projectId: string): void;

  /** The project is gone: the results that were ordered for it aren't fetched any more. */
  forgetOrders(projectId: string): Promise<void>;

  /** Browser edition: the page's next save is based on the revision that is recorded for the local copy. */
  adoptLocalRevision(projectId: string): Promise<void>;
}

const nobody: ProjectNeighbours = {
  resetEditor: () => {},
  reloadAfterSaveConflict: async () => {},
  forkCurrentProjectAsNew: async () => {},
  settleStaleTaskTelemetry: () => {},
  deleteCutProject: () => {},
  forgetOrders: async () => {},
  adoptLocalRevision: async () => {},
};

export const { neighbours, connect: connectProjectNeighbours } = createSeams('projects', nobody);
