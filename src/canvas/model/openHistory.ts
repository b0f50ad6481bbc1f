import type { DocumentContent } from './documentStore';
import { createUndoRouter } from './history/undoRouter';
import { openDocument } from './openDocument';
import { isCanvasReadonly } from './readonlyState';

/** Undo and redo of the open project. */
export const undoRouter = createUndoRouter({ document: openDocument, isReadonly: isCanvasReadonly });

/** Puts a project's canvas into the open document. Its history starts empty: undo must not lead into another project. */
export function installCanvas(content: DocumentContent): void {
  openDocument.change(content);
  undoRouter.clearHistory();
}
