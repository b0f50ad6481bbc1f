import { normalizeFoldState } from '../folds/foldLinks';
import { expandFoldMembers } from '../folds/foldMembers';
import { unfoldStack } from '../folds/unfold';
import { releaseMembers } from '../geometry';
import { filterList } from '../lists';
import { nodesById } from '../nodeIndex';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { isCanvasReadonly } from '../readonlyState';
import type { CanvasConnection, CanvasNode } from '../records';
import { withRetouchDrafts } from '../retouchDrafts';
import { handleEdgeDelete } from './edges';
import { selectedConnectionId } from './selectNodes';

/** Lays out the decks of which only one card is meant. */
function openDecks(nodes: CanvasNode[], nodeIds: readonly string[]): CanvasNode[] {
  const byId = nodesById(nodes);
  const ids = new Set(nodeIds);
  const decks = nodeIds.filter(id => expandFoldMembers(byId.get(id), byId).some(cardId => !ids.has(cardId)));
  return decks.reduce((list, id) => unfoldStack(list, id) ?? list, nodes);
}

/**
 * Deletes nodes with their connections, as one undo step. Of a deck goes only the card that shows, and the others are free
 * where it lies. False when nothing was deleted.
 */
export function onDeleteNodes(nodeIds: readonly string[], shownCard = (deckId: string) => deckId): boolean {
  const { connections } = openDocument;
  const nodes = openDecks(openDocument.nodes, nodeIds);
  const ids = new Set(withRetouchDrafts(nodeIds.map(shownCard), nodes));
  const deletedNodes = openDocument.nodes.filter(({ id }) => ids.has(id));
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

/** Selecting a node lets go of the connection, so a selected connection is what the user chose last. */
export function deleteSelection(shownCard?: (deckId: string) => string): void {
  const connectionId = selectedConnectionId();
  if (connectionId) handleEdgeDelete(connectionId);
  else onDeleteNodes(openDocument.selectedNodeIds, shownCard);
}

/** False when the canvas is empty already, or read-only. */
export function clearCanvas(): boolean {
  return onDeleteNodes(openDocument.nodeIds);
}
