/*
 * Installs a beforeunload listener that holds the user back while the open project has unsaved
 * changes or a node is still loading, and returns the function that removes it.
 */
import type { DocumentStore } from '@/canvas/model/documentStore';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { platformHost } from '@/platform/platformHost';
import type { Autosave } from './autosave';

interface UnloadGuardOptions {
  document: Pick<DocumentStore, 'nodes'>;
  autosave: Pick<Autosave, 'hasUnsavedChanges'>;
  currentProjectId(): string | undefined;
  save(): Promise<unknown>;
}

/** Asks the user to stay when leaving a browser tab would lose work. The studio's own window asks by itself. */
export function startUnloadGuard({ document, autosave, currentProjectId, save }: UnloadGuardOptions) {
  // An empty remover lets the caller clean up the same way whether or not a listener was added.
  if (platformHost.capabilities.windowControls) return () => {};
  function guard(event: BeforeUnloadEvent) {
    const projectId = currentProjectId();
    if (projectId === undefined) return;
    const isUnsaved = !peekCanvasReadonly() && autosave.hasUnsavedChanges(projectId);
    // The handler can't wait for a promise, so the save is only started here.
    if (isUnsaved) void save();
    // Not every node's data has a status, hence the key test. A loading node holds the tab even on
    // a readonly canvas.
    if (isUnsaved || document.nodes.some(({ data }) => 'status' in data && data.status === 'loading')) {
      event.preventDefault();
    }
  }
  window.addEventListener('beforeunload', guard);
  return () => window.removeEventListener('beforeunload', guard);
}
