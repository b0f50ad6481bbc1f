import type { CanvasConnection, CanvasNode } from '../records';
import type { HistoryEntry } from './entries';
import type { CanvasLists } from './steps';
import { storeNode } from './storedNodes';

const includes = (nodes: readonly CanvasNode[], nodeId: string) => nodes.some(({ id }) => id === nodeId);

/** An entry as it would be had these nodes and connections been made together with a node. */
export function withCompanions(entry: HistoryEntry, nodeId: string, companions: CanvasLists): HistoryEntry {
  function join(nodes: CanvasNode[], connections: CanvasConnection[]): CanvasLists {
    const missing = companions.nodes.filter(({ id }) => !includes(nodes, id));
    if (!includes(nodes, nodeId) || missing.length === 0) return { nodes, connections };
    return {
      nodes: [...nodes, ...missing.map(storeNode)],
      connections: [...connections, ...companions.connections],
    };
  }
  if (entry.kind === 'full') return { ...entry, ...join(entry.nodes, entry.connections) };
  if (entry.kind === 'delete') {
    const { nodes: deletedNodes, connections: deletedConnections } = join(
      entry.deletedNodes,
      entry.deletedConnections,
    );
    return { ...entry, deletedNodes, deletedConnections };
  }
  if (entry.kind !== 'node-mutation' || includes(entry.beforeNodes, nodeId)) return entry;
  const { nodes: afterNodes, connections: afterConnections } = join(entry.afterNodes, entry.afterConnections);
  return { ...entry, afterNodes, afterConnections };
}
