import { buildConnection, canConnect } from '../connections';
import { filterList } from '../lists';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { isCanvasReadonly } from '../readonlyState';
import type { CanvasConnection } from '../records';
import { addToCanvas } from './addNodes';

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

export function handleEdgeDelete(connectionId: string): void {
  removeConnections(({ id }) => id === connectionId);
}
