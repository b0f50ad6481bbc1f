import type { CanvasConnection, CanvasNode } from '../records';
import type { HistoryEntry, NodeMutationEntry } from './entries';

const unlessEmpty = (entry: NodeMutationEntry): HistoryEntry | undefined =>
  [entry.beforeNodes, entry.afterNodes, entry.beforeConnections, entry.afterConnections].some(
    list => list.length > 0,
  )
    ? entry
    : undefined;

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
  return unlessEmpty({ ...entry, ...rest });
}

/** An entry as it would be had these nodes been there before: what else it has made still goes with its step. */
export function withoutMaking(entry: NodeMutationEntry, ids: ReadonlySet<string>): HistoryEntry | undefined {
  const afterNodes = entry.afterNodes.filter(({ id }) => !ids.has(id));
  const going = new Set(afterNodes.map(({ id }) => id));
  const afterConnections = entry.afterConnections.filter(
    ({ source, target }) => going.has(source) || going.has(target) || !(ids.has(source) || ids.has(target)),
  );
  return unlessEmpty({ ...entry, afterNodes, afterConnections });
}
