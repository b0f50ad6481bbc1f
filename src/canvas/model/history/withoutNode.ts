import type { CanvasConnection, CanvasNode } from '../records';
import type { HistoryEntry } from './entries';

/** An entry as it would be had this node never been made; nothing when it told only of that node. */
export function withoutNode(entry: HistoryEntry, nodeId: string): HistoryEntry | undefined {
  if (entry.kind !== 'node-mutation') return entry;
  const otherNodes = (nodes: CanvasNode[]) => nodes.filter(({ id }) => id !== nodeId);
  const otherConnections = (connections: CanvasConnection[]) =>
    connections.filter(({ source, target }) => source !== nodeId && target !== nodeId);
  const rest = {
    beforeNodes: otherNodes(entry.beforeNodes),
    afterNodes: otherNodes(entry.afterNodes),
    beforeConnections: otherConnections(entry.beforeConnections),
    afterConnections: otherConnections(entry.afterConnections),
  };
  return Object.values(rest).some(list => list.length > 0) ? { ...entry, ...rest } : undefined;
}
