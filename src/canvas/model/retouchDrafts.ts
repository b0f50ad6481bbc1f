import { isHiddenOutsideFold } from './folds/foldLinks';
import type { CanvasNode } from './records';

/** A retouch result that the user hasn't put onto the canvas. No list of the canvas's nodes shows it. */
export const isHiddenRetouchDraft = (node: CanvasNode): boolean =>
  Boolean(isHiddenOutsideFold(node) && node.data.retouchDraftOf);

/** A photo takes its drafts along, wherever it goes: nobody could reach them any more. */
export function withRetouchDrafts(ids: readonly string[], nodes: readonly CanvasNode[]): string[] {
  const photos = new Set(ids);
  const drafts = nodes.filter(
    node => isHiddenRetouchDraft(node) && photos.has(node.data.retouchDraftOf as string),
  );
  return [...new Set([...ids, ...drafts.map(({ id }) => id)])];
}
