import { normalizeFoldState } from '../folds/foldLinks';
import { expandFoldMembers } from '../folds/foldMembers';
import { releaseMembers } from '../geometry';
import { filterList } from '../lists';
import { nodesById } from '../nodeIndex';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { isCanvasReadonly } from '../readonlyState';
import type { CanvasConnection } from '../records';
import { withRetouchDrafts } from '../retouchDrafts';

/** The nodes with all cards of the decks among them. */
export function withDeckCards(nodeIds: readonly string[]): string[] {
  const byId = nodesById(openDocument.nodes);
  return [...new Set(nodeIds.flatMap(id => expandFoldMembers(byId.get(id), byId)))];
}

/** Deletes nodes with their connections, as one undo step. False when nothing was deleted. */
export function onDeleteNodes(nodeIds: readonly string[]): boolean {
  const { nodes, connections } = openDocument;
  const ids = new Set(withRetouchDrafts(withDeckCards(nodeIds), nodes));
  const deletedNodes = nodes.filter(({ id }) => ids.has(id));
  if (deletedNodes.length === 0 || isCanvasReadonly()) return false;

  const isCut = ({ source, target }: CanvasConnection) => ids.has(source) || ids.has(target);
  const rest = normalizeFoldState(
    releaseMembers(
      nodes.filter(({ id }) => !ids.has(id)),
      nodes,
    ),
  );
  undoRouter.recordCanvasDeleteHistory({
    deletedNodes,
    deletedConnections: connections.filter(isCut),
    affectedNodes: rest.flatMap(after => {
      const before = openDocument.node(after.id);
      return !before || before === after ? [] : { before, after };
    }),
  });
  openDocument.change({
    nodes: rest,
    connections: filterList(connections, connection => !isCut(connection)),
    selectedNodeIds: selected => filterList(selected, id => !ids.has(id)),
  });
  return true;
}

/** False when the canvas is empty already, or read-only. */
export function clearCanvas(): boolean {
  return onDeleteNodes(openDocument.nodeIds);
}
