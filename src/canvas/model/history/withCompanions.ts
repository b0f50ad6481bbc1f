import type { CanvasConnection, CanvasNode } from '../records';
import type { HistoryEntry } from './entries';
import type { CanvasLists } from './steps';
import { storeNode } from './storedNodes';

const lacksIn = (nodes: readonly CanvasNode[]) => {
  const known = new Set(nodes.map(({ id }) => id));
  return (id: string) => !known.has(id);
};

/** An entry as it would be had these nodes been there already: one of the whole canvas would take them away. */
export function withPresent(entry: HistoryEntry, { nodes, connections }: CanvasLists): HistoryEntry {
  if (entry.kind !== 'full') return entry;
  const lacked = lacksIn(entry.nodes);
  const all = [...entry.nodes, ...nodes.filter(({ id }) => lacked(id)).map(storeNode)];
  const lacks = lacksIn(all);
  const joining = connections.filter(
    ({ source, target }) => (lacked(source) || lacked(target)) && !lacks(source) && !lacks(target),
  );
  return { ...entry, nodes: all, connections: [...entry.connections, ...joining] };
}

/** An entry as it would be had these nodes and connections been made together with a node. */
export function withCompanions(entry: HistoryEntry, nodeId: string, companions: CanvasLists): HistoryEntry {
  function join(nodes: CanvasNode[], connections: CanvasConnection[]): CanvasLists {
    const lacks = lacksIn(nodes);
    const missing = companions.nodes.filter(({ id }) => lacks(id));
    if (lacks(nodeId) || missing.length === 0) return { nodes, connections };
    return {
      nodes: [...nodes, ...missing.map(storeNode)],
      connections: [...connections, ...companions.connections],
    };
  }
  if (entry.kind === 'full') return lacksIn(entry.nodes)(nodeId) ? entry : withPresent(entry, companions);
  if (entry.kind === 'delete') {
    const { nodes: deletedNodes, connections: deletedConnections } = join(
      entry.deletedNodes,
      entry.deletedConnections,
    );
    return { ...entry, deletedNodes, deletedConnections };
  }
  if (entry.kind !== 'node-mutation' || !lacksIn(entry.beforeNodes)(nodeId)) return entry;
  const { nodes: afterNodes, connections: afterConnections } = join(entry.afterNodes, entry.afterConnections);
  return { ...entry, afterNodes, afterConnections };
}
