import { normalizeParentNodeOrder } from '../geometry';
import { filterList, keepList, mapList } from '../lists';
import { nodesById } from '../nodeIndex';
import type { CanvasConnection, CanvasNode } from '../records';
import { keepWorkbenchRecords } from '../workbenchFields';
import type { DeleteEntry, HistoryEntry, NodeMutationEntry } from './entries';
import { applyPositionsEntry, createPositionsEntry } from './positions';
import { keepFinishedRun } from './runOutcome';
import { isSameNode } from './sameEntry';
import { createFullEntry } from './snapshot';
import { restoreNode, storeNode } from './storedNodes';

export interface CanvasLists {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

/** What a step makes of the canvas, and the entry that takes the step back. */
export interface Step extends CanvasLists {
  opposite: HistoryEntry;
}

export type Direction = 'undo' | 'redo';

/** Takes an entry back, or, for an entry that undo has left behind, makes its change again. */
export function takeStep(entry: HistoryEntry, canvas: CanvasLists, direction: Direction): Step {
  switch (entry.kind) {
    case 'node-mutation':
      return revertMutation(entry, canvas);
    case 'delete':
      return direction === 'undo' ? undelete(entry, canvas) : deleteAgain(entry, canvas);
    case 'positions':
      return {
        nodes: applyPositionsEntry(canvas.nodes, entry),
        connections: canvas.connections,
        opposite: createPositionsEntry(canvas.nodes, entry),
      };
    case 'full':
      return {
        nodes: keepList(canvas.nodes, restoreNodes(entry.nodes, canvas.nodes)),
        connections: keepList(canvas.connections, entry.connections),
        opposite: createFullEntry(canvas.nodes, canvas.connections),
      };
  }
}

function byIds<Item extends { id: string }>(items: readonly Item[]): Map<string, Item> {
  return new Map(items.map(item => [item.id, item]));
}

/** The entry's nodes as they go back onto the canvas. */
function restoreNodes(stored: readonly CanvasNode[], current: readonly CanvasNode[]): CanvasNode[] {
  const byId = nodesById(current);
  return stored.map(entry => {
    const stored = restoreNode(entry);
    const now = byId.get(stored.id);
    if (!now || now === stored) return stored;
    const data = keepWorkbenchRecords(stored.data, now.data);
    const node = data === stored.data ? stored : ({ ...stored, data } as CanvasNode);
    if (isSameNode(node, now)) return now;
    // The kit hides a node until it has measured it; with the measure at hand it needn't flicker.
    const measured = node.measured ?? now.measured;
    return keepFinishedRun(measured ? { ...node, measured } : node, now);
  });
}

/**
 * The nodes as the canvas shows them now, to be remembered when they leave it. A result may have come since the entry was
 * made: it must come back with its node.
 */
function asShown(stored: readonly CanvasNode[], current: readonly CanvasNode[]): CanvasNode[] {
  const byId = nodesById(current);
  return stored.map(entry => {
    const now = byId.get(entry.id);
    return now ? storeNode(now) : entry;
  });
}

/** Puts one version of some items in the place of another. What exists only in the new version comes at the end. */
function exchange<Item extends { id: string }>(
  items: Item[],
  from: readonly Item[],
  to: readonly Item[],
): Item[] {
  if (from.length === 0 && to.length === 0) return items;
  const [old, next] = [byIds(from), byIds(to)];
  const added = new Map([...next].filter(([id]) => !old.has(id)));
  const kept = filterList(items, ({ id }) => {
    added.delete(id);
    return !old.has(id) || next.has(id);
  });
  const replaced = next.size > 0 ? mapList(kept, item => next.get(item.id) ?? item) : kept;
  return added.size > 0 ? [...replaced, ...added.values()] : replaced;
}

function exchangeNodes(nodes: CanvasNode[], from: readonly CanvasNode[], to: readonly CanvasNode[]) {
  return normalizeParentNodeOrder(exchange(nodes, from, restoreNodes(to, nodes)));
}

/** The order of a node's connections is that of its references: the first frame must not come back as the last one. */
function exchangeConnections(
  connections: CanvasConnection[],
  from: readonly CanvasConnection[],
  to: readonly CanvasConnection[],
  order: readonly CanvasConnection[] = [],
): CanvasConnection[] {
  const next = exchange(connections, from, to);
  const present = byIds(connections);
  const returning = byIds(next.filter(({ id }) => !present.has(id)));
  if (returning.size === 0) return next;

  const kept = byIds(next.filter(({ id }) => present.has(id)));
  /** What returns, by the connection that it stood behind. */
  const followers = new Map<string, CanvasConnection[]>();
  const first: CanvasConnection[] = [];
  let row = first;
  for (const { id } of order) {
    const item = returning.get(id);
    if (item) row.push(item);
    else if (kept.has(id)) {
      row = [];
      followers.set(id, row);
    }
    returning.delete(id);
  }
  return [
    ...first,
    ...[...kept.values()].flatMap(item => [item, ...(followers.get(item.id) ?? [])]),
    ...returning.values(),
  ];
}

function revertMutation(entry: NodeMutationEntry, { nodes, connections }: CanvasLists): Step {
  const { beforeNodes, afterNodes, beforeConnections, afterConnections } = entry;
  return {
    nodes: exchangeNodes(nodes, afterNodes, beforeNodes),
    connections: exchangeConnections(connections, afterConnections, beforeConnections, entry.order),
    opposite: {
      kind: 'node-mutation',
      order: connections,
      beforeNodes: asShown(afterNodes, nodes),
      afterNodes: beforeNodes,
      beforeConnections: afterConnections,
      afterConnections: beforeConnections,
    },
  };
}

function undelete(entry: DeleteEntry, { nodes, connections }: CanvasLists): Step {
  const before = entry.affectedNodes.map(affected => affected.before);
  const after = entry.affectedNodes.map(affected => affected.after);
  return {
    nodes: exchangeNodes(nodes, after, [...before, ...entry.deletedNodes]),
    connections: exchangeConnections(connections, [], entry.deletedConnections, entry.order),
    opposite: entry,
  };
}

function deleteAgain(entry: DeleteEntry, { nodes, connections }: CanvasLists): Step {
  const before = entry.affectedNodes.map(affected => affected.before);
  const after = entry.affectedNodes.map(affected => affected.after);
  const deleted = byIds(entry.deletedNodes);
  const cut = byIds(entry.deletedConnections);
  return {
    nodes: exchangeNodes(nodes, [...before, ...entry.deletedNodes], after),
    connections: filterList(
      connections,
      ({ id, source, target }) => !cut.has(id) && !deleted.has(source) && !deleted.has(target),
    ),
    opposite: { ...entry, deletedNodes: asShown(entry.deletedNodes, nodes) },
  };
}
