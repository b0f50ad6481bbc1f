import { normalizeParentNodeOrder, releaseMembers } from '../geometry';
import { isImporting } from '../leftImports';
import { filterList, keepList, mapList } from '../lists';
import { nodesById } from '../nodeIndex';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '../records';
import { keepWorkbenchRecords } from '../workbenchFields';
import type { FullEntry, HistoryEntry, NodeMutationEntry } from './entries';
import { areLayersAtWork } from './layerSteps';
import { withOwnWrites } from './ownWrites';
import { applyPositionsEntry, atPlaceOf, createPositionsEntry } from './positions';
import { isSameNode } from './sameEntry';
import { createFullEntry } from './snapshot';
import { restoreNode, storeNode } from './storedNodes';

export interface CanvasLists {
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

/** The canvas after a step, and the entry that takes the step back. */
export interface Step extends CanvasLists {
  opposite: HistoryEntry;
}

export type Direction = 'undo' | 'redo';

/** Takes an entry back. For one that undo has left behind, that makes its change again. */
export function takeStep(entry: HistoryEntry, canvas: CanvasLists): Step {
  switch (entry.kind) {
    case 'node-mutation':
      return revertMutation(entry, canvas);
    case 'positions':
      return {
        nodes: applyPositionsEntry(canvas.nodes, entry),
        connections: canvas.connections,
        opposite: createPositionsEntry(canvas.nodes, entry),
      };
    case 'full':
      return restoreCanvas(entry, canvas);
  }
}

/**
 * A run is paid for once it has begun: until it has ended, no step takes its node away or puts an older result there. What
 * is imported or changed on this machine can be given up.
 */
const isUnderWay = (node: CanvasNode) =>
  (node.data.status === 'loading' || Boolean(node.data.slotsPending) || areLayersAtWork(node)) &&
  !isImporting(node.data as CanvasNodeData);

/** Tells the user that a step has to wait for a run. */
export const runIsUnderWay = '这个结果已提交生成，完成后才能撤销';

export const holdsRuns = (nodes: readonly CanvasNode[]) => nodes.some(isUnderWay);

/**
 * An entry that had to wait for a run while an older one was undone. It must not bring back what is undone by now: all but
 * what the run holds is as on this canvas, and that stands where it stands there.
 */
export function afterOlderUndo(
  entry: HistoryEntry,
  before: readonly CanvasNode[],
  { nodes, connections }: CanvasLists,
): HistoryEntry {
  const [earlier, now] = [nodesById(before), nodesById(nodes)];
  function placed(version: CanvasNode): CanvasNode {
    const node = now.get(version.id);
    if (!node || node === earlier.get(version.id)) return version;
    return storeNode(atPlaceOf(withOwnWrites(restoreNode(version)), node));
  }
  if (entry.kind === 'node-mutation')
    return {
      ...entry,
      beforeNodes: mapList(entry.beforeNodes, placed),
      afterNodes: mapList(entry.afterNodes, placed),
    };
  if (entry.kind === 'positions') return { ...entry, ...createPositionsEntry(nodes, entry) };
  if (entry.kind !== 'full') return entry;
  const then = byIds(entry.nodes.map(placed));
  const known = nodes.flatMap(node => (isUnderWay(node) ? (then.get(node.id) ?? []) : node));
  const isKnown = byIds(known);
  const left = filterList(connections, ({ source, target }) => isKnown.has(source) && isKnown.has(target));
  return { ...entry, ...createFullEntry(known, left) };
}

/** The connections without those that a kept node needs. */
const touchesNone = (ids: ReadonlySet<string>) => (connection: CanvasConnection) =>
  !ids.has(connection.source) && !ids.has(connection.target);

function byIds<Item extends { id: string }>(items: readonly Item[]): Map<string, Item> {
  return new Map(items.map(item => [item.id, item]));
}

/** The entry's nodes as they go back onto the canvas. */
function restoreNodes(stored: readonly CanvasNode[], current: readonly CanvasNode[]): CanvasNode[] {
  const byId = nodesById(current);
  return stored.map(entry => {
    const stored = withOwnWrites(restoreNode(entry));
    const now = byId.get(stored.id);
    if (!now || now === stored) return stored;
    if (isUnderWay(now) && now.data.loadingStartedAt !== stored.data.loadingStartedAt) return now;
    const data = keepWorkbenchRecords(stored.data, now.data);
    const node = data === stored.data ? stored : ({ ...stored, data } as CanvasNode);
    if (isSameNode(node, now)) return now;
    // The kit hides a node until it has measured it; with the measure at hand it needn't flicker.
    const measured = node.measured ?? now.measured;
    return measured ? { ...node, measured } : node;
  });
}

function restoreCanvas(entry: FullEntry, { nodes, connections }: CanvasLists): Step {
  const known = byIds(entry.nodes);
  const staying = nodes.filter(node => !known.has(node.id) && isUnderWay(node));
  const isFree = touchesNone(new Set(staying.map(({ id }) => id)));
  const kept = connections.filter(connection => !isFree(connection));
  return {
    nodes: keepList(nodes, releaseMembers([...restoreNodes(entry.nodes, nodes), ...staying], nodes)),
    connections: keepList(connections, [...entry.connections, ...kept]),
    opposite: createFullEntry(nodes, connections),
  };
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

/**
 * Puts one version of some items in the place of another. Those that return stand behind the ones that they stood behind:
 * `order` names all that the list held then.
 */
function exchange<Item extends { id: string }>(
  items: Item[],
  from: readonly Item[],
  to: readonly Item[],
  order: readonly string[],
): Item[] {
  const [present, old, next] = [byIds(items), byIds(from), byIds(to)];
  const rest = filterList(items, ({ id }) => !old.has(id) || next.has(id));
  const kept = mapList(rest, item => next.get(item.id) ?? item);
  const returning = byIds(to.filter(({ id }) => !old.has(id) && !present.has(id)));
  if (returning.size === 0) return kept;

  /** The items that return, by the one that each stood behind. */
  const followers = new Map<string, Item[]>();
  const first: Item[] = [];
  const left = byIds(kept);
  let row = first;
  for (const id of order) {
    const item = returning.get(id);
    if (item) row.push(item);
    else if (left.has(id)) {
      row = [];
      followers.set(id, row);
    }
    returning.delete(id);
  }
  return [
    ...first,
    ...kept.flatMap(item => [item, ...(followers.get(item.id) ?? [])]),
    ...returning.values(),
  ];
}

function revertMutation(entry: NodeMutationEntry, { nodes, connections }: CanvasLists): Step {
  const { beforeNodes, beforeConnections, afterConnections } = entry;
  const now = nodesById(nodes);
  const before = byIds(beforeNodes);
  const staying = new Set(
    entry.afterNodes.flatMap(({ id }) => {
      const node = before.has(id) ? undefined : now.get(id);
      return node && isUnderWay(node) ? [id] : [];
    }),
  );
  const afterNodes = entry.afterNodes.filter(({ id }) => !staying.has(id));
  const staysWhole = touchesNone(new Set(afterNodes.flatMap(({ id }) => (before.has(id) ? [] : id))));
  const isFree = touchesNone(staying);
  const made = byIds(afterConnections);
  // A tool may have connected its result since to a node that goes.
  const goingConnections = connections.filter(
    line => !staysWhole(line) || (made.has(line.id) && isFree(line)),
  );
  const nextNodes = exchange(nodes, afterNodes, restoreNodes(beforeNodes, nodes), entry.nodeOrder);
  const order = entry.order.map(({ id }) => id);
  return {
    // What comes later lies on top, so a picture must not come back over the text that lay on it.
    nodes: normalizeParentNodeOrder(releaseMembers(nextNodes, nodes)),
    // Connected texts are read in this order.
    connections: exchange(connections, goingConnections, beforeConnections, order),
    opposite: {
      kind: 'node-mutation',
      order: connections,
      nodeOrder: nodes.map(({ id }) => id),
      selected: entry.selected,
      beforeNodes: asShown(afterNodes, nodes),
      afterNodes: beforeNodes,
      beforeConnections: goingConnections,
      afterConnections: beforeConnections,
    },
  };
}
