import { buildConnection, canConnect } from '../connections';
import { standInFor } from '../folds/foldLinks';
import { filterList, mapList } from '../lists';
import { withData } from '../nodeData';
import { nodesById } from '../nodeIndex';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { isCanvasReadonly } from '../readonlyState';
import type { CanvasConnection, CanvasNodeData } from '../records';
import { addToCanvas } from './addNodes';
import { changeNodes } from './changeNodes';

/** Makes the source a reference of the target. Whether the target's model takes it is for the caller to ask. */
export function connectEdge(sourceId: string, targetId: string, { animated = false } = {}): boolean {
  if (!canConnect(sourceId, targetId, openDocument.nodes, openDocument.connections)) return false;
  return addToCanvas({ connections: [{ ...buildConnection(sourceId, targetId, Date.now()), animated }] });
}

function removeConnections(isRemoved: (connection: CanvasConnection) => boolean): void {
  const removed = openDocument.connections.filter(isRemoved);
  if (removed.length === 0 || isCanvasReadonly()) return;
  undoRouter.recordCanvasNodeMutationHistory({
    beforeNodes: [],
    afterNodes: [],
    beforeConnections: removed.map(({ selected, ...connection }) => connection),
    afterConnections: [],
  });
  openDocument.setConnections(connections => filterList(connections, connection => !isRemoved(connection)));
}

export function disconnectEdge(sourceId: string, targetId: string): void {
  removeConnections(({ source, target }) => source === sourceId && target === targetId);
}

/** Lets the lines to a node begin at these, in this order, and changes its data with them. */
export function restoreSources(
  targetId: string,
  sourceIds: readonly string[],
  data: Partial<CanvasNodeData>,
): void {
  const { nodes, connections } = openDocument;
  const others = connections.filter(({ target }) => target !== targetId);
  const lines = sourceIds.flatMap(id => {
    const present = connections.find(({ source, target }) => source === id && target === targetId);
    const canReturn = canConnect(id, targetId, nodes, others);
    return present ?? (canReturn ? buildConnection(id, targetId, Date.now()) : []);
  });
  changeNodes(
    mapList(nodes, node => (node.id === targetId ? withData(node, data) : node)),
    [...others, ...lines],
  );
}

/** Cuts a line as it is drawn: one line to a deck stands for those of all its cards. */
export function handleEdgeDelete(connectionId: string): void {
  const byId = nodesById(openDocument.nodes);
  const endsOf = ({ source, target }: CanvasConnection) =>
    [standInFor(source, byId), standInFor(target, byId)] as const;
  const cut = openDocument.connections.find(({ id }) => id === connectionId);
  if (!cut) return;
  const [from, to] = endsOf(cut);
  removeConnections(connection => {
    const [source, target] = endsOf(connection);
    const isLineOfItsOwn = source === connection.source && target === connection.target;
    const isSameLine = (source === from && target === to) || (source === to && target === from);
    return connection === cut || (isSameLine && !isLineOfItsOwn && from !== to);
  });
}
