import type { DocumentStore } from '@/canvas/model/documentStore';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { every } from '@/common/every';
import { listen } from '@/common/listen';
import { together } from '@/common/together';
import { drafts } from '@/kit/drafts';
import { hasUnsavedTexts } from '@/kit/overlays/unsavedTexts';
import { inTheAir } from '@/orders/inTheAir';
import { platformHost } from '@/platform/platformHost';
import { workbenchesHoldUnsaved } from '@/projects/leaving/leaveGuards';
import type { Autosave } from './autosave';

interface UnloadGuardOptions {
  document: Pick<DocumentStore, 'nodes'>;
  autosave: Pick<Autosave, 'hasUnsavedChanges' | 'saveNow'>;
  currentProjectId(): string | undefined;
}

/** `beforeunload` can't wait for a database, so the uploads are counted ahead. Those that rest for long don't count. */
function watchUploads() {
  let pending = 0;
  async function count() {
    // A database that can't be read holds no uploads.
    pending = await import('@/platform/web/context')
      .then(({ countDueUploads }) => countDueUploads(60_000))
      .catch(() => 0);
  }
  void count();
  return { arePending: () => pending > 0, stop: every(5000, count) };
}

/**
 * Asks the user to stay when leaving a browser tab would lose work, and saves when he turns away from it: he may log out in
 * another one. The studio's own window asks by itself.
 */
export function startUnloadGuard({ document, autosave, currentProjectId }: UnloadGuardOptions) {
  if (platformHost.capabilities.windowControls) return () => {};
  const uploads = platformHost.kind === 'web' ? watchUploads() : undefined;
  /** Answers whether there is anything to save. */
  function saveChanges() {
    const projectId = currentProjectId();
    const isUnsaved =
      projectId !== undefined && !peekCanvasReadonly() && autosave.hasUnsavedChanges(projectId);
    if (isUnsaved) void autosave.saveNow();
    return isUnsaved;
  }
  function guard(event: BeforeUnloadEvent) {
    drafts.storeNow();
    const isHeldHere = inTheAir.size > 0 || drafts.unstored().length > 0;
    if (isHeldHere || hasUnsavedTexts() || workbenchesHoldUnsaved()) event.preventDefault();
    if (currentProjectId() === undefined) return;
    const isUnsaved = saveChanges();
    const isGenerating = document.nodes.some(({ data }) => 'status' in data && data.status === 'loading');
    if (isUnsaved || isGenerating || uploads?.arePending()) event.preventDefault();
  }
  return together(uploads?.stop, listen(window, 'beforeunload', guard), listen(window, 'blur', saveChanges));
}
