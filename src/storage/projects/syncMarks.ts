import { createListeners } from '@/common/listeners';
/**
 * What the banners over the open canvas say about its cloud copy. The project sync sets the marks; the banner's buttons
 * call whoever can act on them.
 */
export interface ProjectSyncMarks {
  /** The user put a conflict off: cloud writes of the project wait. */
  markProjectSyncDeferred(projectId: string): void;
  clearProjectSyncDeferred(projectId: string): void;
  isProjectSyncDeferred(projectId: string): boolean;
  /** Another device has saved a newer version while the project is open here. */
  markProjectRemoteNewer(projectId: string): void;
  clearProjectRemoteNewer(projectId: string): void;
  isProjectRemoteNewer(projectId: string): boolean;
  clearAll(): void;
  /** Hears of every change. */
  subscribe(listener: () => void): () => void;
  resolveConflict: ProjectAction;
  loadLatest: ProjectAction;
}

export interface ProjectAction {
  request(projectId: string): void;
  onRequest(listener: (projectId: string) => void): () => void;
}

function createAction(): ProjectAction {
  const listeners = createListeners<[projectId: string]>();
  return { request: listeners.call, onRequest: listeners.add };
}

export function createProjectSyncMarks(): ProjectSyncMarks {
  const deferred = new Set<string>();
  const remoteNewer = new Set<string>();
  const changes = createListeners();

  const mark = (marks: Set<string>) => (projectId: string) => {
    if (marks.has(projectId)) return;
    marks.add(projectId);
    changes.call();
  };
  const clear = (marks: Set<string>) => (projectId: string) => {
    if (marks.delete(projectId)) changes.call();
  };

  return {
    markProjectSyncDeferred: mark(deferred),
    clearProjectSyncDeferred: clear(deferred),
    isProjectSyncDeferred: projectId => deferred.has(projectId),
    markProjectRemoteNewer: mark(remoteNewer),
    clearProjectRemoteNewer: clear(remoteNewer),
    isProjectRemoteNewer: projectId => remoteNewer.has(projectId),
    clearAll() {
      if (deferred.size + remoteNewer.size === 0) return;
      deferred.clear();
      remoteNewer.clear();
      changes.call();
    },
    subscribe: changes.add,
    resolveConflict: createAction(),
    loadLatest: createAction(),
  };
}

export const projectSyncMarks = createProjectSyncMarks();
