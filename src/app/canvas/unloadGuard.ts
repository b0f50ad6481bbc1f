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
  autosave: Pick<Autosave, 'hasUnsavedChanges'>;
  currentProjectId(): string | undefined;
  save(): Promise<unknown>;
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

/** Asks the user to stay when leaving a browser tab would lose work. The studio's own window asks by itself. */
export function startUnloadGuard({ document, autosave, currentProjectId, save }: UnloadGuardOptions) {
  if (platformHost.capabilities.windowControls) return () => {};
  const uploads = platformHost.kind === 'web' ? watchUploads() : undefined;
  function guard(event: BeforeUnloadEvent) {
    drafts.storeNow();
    const isHeldHere = inTheAir.size > 0 || drafts.unstored().length > 0;
    if (isHeldHere || hasUnsavedTexts() || workbenchesHoldUnsaved()) event.preventDefault();
    const projectId = currentProjectId();
    if (projectId === undefined) return;
    const isUnsaved = !peekCanvasReadonly() && autosave.hasUnsavedChanges(projectId);
    if (isUnsaved) void save();
    const isGenerating = document.nodes.some(({ data }) => 'status' in data && data.status === 'loading');
    if (isUnsaved || isGenerating || uploads?.arePending()) event.preventDefault();
  }
  return together(uploads?.stop, listen(window, 'beforeunload', guard));
}
