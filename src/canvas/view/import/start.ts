import { createEmptyImageNode } from '@/canvas/model/commands/addNodes';
import { connectEdge, disconnectEdge } from '@/canvas/model/commands/edges';
import { startReferenceWiring } from '@/canvas/model/hub/referenceWiring';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { checkReferenceAccepted } from '@/generation/rules/referenceAcceptance';
import { toast } from '@/kit/dialogs/toast';
import { discardNode } from '../results/pendingNodes';
import { handleDragEnter, handleDragOver, handleDrop } from './drops';
import { importIntoNode } from './importFiles';
import { inspectFile } from './inspectFile';
import { handleClipboardPaste, handlePasteInPrompt } from './pastes';
import { listenForPasteUndo } from './pasteUndo';

/** A node that is made for a file is one undo step with it, and goes when the file can't be stored. */
function startReferenceUploads(): () => void {
  const madeForFile = new Set<string>();
  return startReferenceWiring({
    document: openDocument,
    connectEdge,
    disconnectEdge,
    checkReferenceAccepted,
    async refusesImageFile(file) {
      const source = await inspectFile(file);
      if (typeof source === 'string') toast.error(source);
      return typeof source === 'string' || isCanvasReadonly();
    },
    createEmptyImageNode(request) {
      const id = createEmptyImageNode(request);
      madeForFile.add(id);
      return id;
    },
    handleFileUpload(file, _position, nodeId) {
      const isNew = madeForFile.delete(nodeId);
      return importIntoNode(nodeId, file, { recordHistory: !isNew }).catch(error => {
        if (isNew) discardNode(nodeId);
        throw error;
      });
    },
  });
}

/** Takes what is dropped on the window, pasted, or uploaded into a node. Answers how to stop. */
export function startImports(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('dragenter', handleDragEnter, { signal, capture: true });
  window.addEventListener('dragover', handleDragOver, { signal, capture: true });
  window.addEventListener('drop', handleDrop, { signal, capture: true });
  window.addEventListener('paste', handlePasteInPrompt, { signal, capture: true });
  window.addEventListener('paste', handleClipboardPaste, { signal });
  listenForPasteUndo(signal);
  signal.addEventListener('abort', startReferenceUploads());
  return () => listening.abort();
}
