import { createListeners } from '@/common/listeners';

function createAction() {
  const listeners = createListeners<[projectId: string]>();
  return { request: listeners.call, onRequest: listeners.add };
}

/**
 * What the banners over the open canvas say about its cloud copy. The project sync sets the marks; the banner's buttons
 * call whoever can act on them.
 */
export function createProjectSyncMarks() {
  /** The user put a conflict off: cloud writes of the project wait. */
  const deferred = new Set<string>();
  /** Another device has saved a newer version while the project is open here. */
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
    isProjectSyncDeferred: (projectId: string) => deferred.has(projectId),
    markProjectRemoteNewer: mark(remoteNewer),
    clearProjectRemoteNewer: clear(remoteNewer),
    isProjectRemoteNewer: (projectId: string) => remoteNewer.has(projectId),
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

export type ProjectSyncMarks = ReturnType<typeof createProjectSyncMarks>;

export const projectSyncMarks = createProjectSyncMarks();
