import { isHiddenOutsideFold } from './folds/foldLinks';
import type { CanvasNode } from './records';

/** A retouch result that the user hasn't put onto the canvas. No list of the canvas's nodes shows it. */
export const isHiddenRetouchDraft = (node: CanvasNode): boolean =>
  Boolean(isHiddenOutsideFold(node) && node.data.retouchDraftOf);
