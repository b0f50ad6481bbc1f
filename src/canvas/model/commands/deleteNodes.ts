import { normalizeFoldState } from '../folds/foldLinks';
import { expandFoldMembers } from '../folds/foldMembers';
import { releaseMembers } from '../geometry';
import { filterList } from '../lists';
import { nodesById } from '../nodeIndex';
import { openDocument } from '../openDocument';
import type { CanvasNode } from '../records';
import { withRetouchDrafts } from '../retouchDrafts';
import { changeNodes } from './changeNodes';

/** The nodes with all cards of the decks among them. */
export function withDeckCards(nodeIds: readonly string[]): string[] {
  const byId = nodesById(openDocument.nodes);
  return [...new Set(nodeIds.flatMap(id => expandFoldMembers(byId.get(id), byId)))];
}

/**
 * Deletes nodes with their connections, as one undo step. `withLines` answers which lines those that stay have then. False
 * when nothing was deleted.
 */
export function onDeleteNodes(
  nodeIds: readonly string[],
  withLines: (rest: CanvasNode[]) => Parameters<typeof changeNodes> = rest => [rest],
): boolean {
  const { nodes } = openDocument;
  const ids = new Set(withRetouchDrafts(withDeckCards(nodeIds), nodes));
  const rest = filterList(nodes, ({ id }) => !ids.has(id));
  return rest !== nodes && changeNodes(...withLines(normalizeFoldState(releaseMembers(rest, nodes))));
}

/** False when the canvas is empty already, or read-only. */
export function clearCanvas(): boolean {
  return onDeleteNodes(openDocument.nodeIds);
}
