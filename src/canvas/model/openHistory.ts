import { createListeners } from '@/common/listeners';
import { type DocumentContent, emptyContent } from './documentStore';
import { createUndoRouter } from './history/undoRouter';
import { openDocument } from './openDocument';
import { isCanvasReadonly } from './readonlyState';

/** Undo and redo of the open project. */
export const undoRouter = createUndoRouter({ document: openDocument, isReadonly: isCanvasReadonly });

const installListeners = createListeners();
let installed = 0;

/** Hears whenever another canvas has taken the place of the one before. Answers how to stop. */
export const onCanvasInstalled = installListeners.add;

/**
 * A number that changes whenever a project is opened or loaded anew. Data that was read from a node under one number
 * doesn't belong into the node that has the same id under the next.
 */
export const installedCanvas = (): number => installed;

/**
 * Puts a project's canvas into the open document, in place of all that was there. Its history starts empty: undo must
 * not lead into another project.
 */
export function installCanvas(content: Partial<DocumentContent> = {}): void {
  openDocument.change({ ...emptyContent, ...content });
  undoRouter.clearHistory();
  installed++;
  installListeners.call();
}
