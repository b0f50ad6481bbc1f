import type { CanvasNode } from '../records';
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
  const holds = (nodes: readonly CanvasNode[]) => !lacksIn(nodes)(nodeId);
  if (entry.kind === 'full') return holds(entry.nodes) ? withPresent(entry, companions) : entry;
  if (entry.kind !== 'node-mutation' || holds(entry.beforeNodes) === holds(entry.afterNodes)) return entry;
  const [nodes, connections] = holds(entry.beforeNodes)
    ? (['beforeNodes', 'beforeConnections'] as const)
    : (['afterNodes', 'afterConnections'] as const);
  const lacks = lacksIn(entry[nodes]);
  const missing = companions.nodes.filter(({ id }) => lacks(id)).map(storeNode);
  if (missing.length === 0) return entry;
  return {
    ...entry,
    [nodes]: [...entry[nodes], ...missing],
    [connections]: [...entry[connections], ...companions.connections],
  };
}
