/*
 * Decides whether selected stacks can be piled into one multi-stack, and if not, which of them to
 * point out. The checks run from cheap to costly and the first that fails gives the verdict: an
 * existing group, too few nodes, a path between two stacks, then a loose node attached to one.
 * Nothing is changed here; the caller gets only ids and a message.
 */
import { buildAdjacency } from '../adjacency';
import { nodesById } from '../nodeIndex';
import type { CanvasConnection, CanvasNode } from '../records';
import { describeFoldBlocker } from './candidates';
import { resolveFoldHosts } from './foldHosts';
import { type NodeMap, validMemberIds } from './foldLinks';
import { createUnionFind } from './unionFind';

export type MergeVerdict =
  | { ok: true; deckIds: string[] }
  | {
      ok: false;
      reason: 'has-group' | 'too-few' | 'related' | 'unfolded-related';
      /** The stacks to point out to the user. */
      flashIds: string[];
      message: string;
    };

/** Whether a node between two stacks must be folded before they can merge. One that can't be folded is no obstacle. */
function tiesStacks(id: string, byId: NodeMap): boolean {
  const node = byId.get(id);
  // Being folded already is no blocker, so hidden members still carry a tie.
  return node !== undefined && !describeFoldBlocker(node);
}

/** The connected component of every node, over all connections that tie. */
export function buildComponentLookup(
  connections: readonly CanvasConnection[],
  byId?: NodeMap,
): (nodeId: string) => string {
  // Ties are transitive: a1–x and x–b1 put a1 and b1 in one component, even when x is not
  // selected. Without byId, every connection counts.
  const components = createUnionFind();
  for (const { source, target } of connections) {
    if (byId && !(tiesStacks(source, byId) && tiesStacks(target, byId))) continue;
    components.union(source, target);
  }
  return components.find;
}

/** Whether the selected fold stacks may become one multi-stack: they must have nothing to do with each other. */
export function checkMultiStackMerge(
  selectedIds: readonly string[],
  nodes: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
): MergeVerdict {
  const byId = nodesById(nodes);
  const grouped = selectedIds.filter(id => byId.get(id)?.data.foldGroup);
  if (grouped.length > 0) {
    return { ok: false, reason: 'has-group', flashIds: grouped, message: '请先展开多折叠堆后再操作' };
  }
  // Ids that no longer have a node drop out before the count.
  const hosts = selectedIds.flatMap(id => byId.get(id) ?? []);
  if (hosts.length < 2) {
    return {
      ok: false,
      reason: 'too-few',
      flashIds: [],
      message: '选中 2 个以上互不关联的折叠堆，才能合并为多折叠堆',
    };
  }

  // A connection of a hidden member counts as one of its stack.
  const stacks = hosts.map(host => ({ id: host.id, nodeIds: [host.id, ...validMemberIds(host, byId)] }));
  const related = findRelatedStacks(stacks, buildComponentLookup(connections, byId));
  if (related.length > 0) {
    return {
      ok: false,
      reason: 'related',
      flashIds: related,
      message: '所选的折叠堆之间存在关联，无法合并为多折叠堆',
    };
  }

  const neighbours = buildAdjacency(connections, 'related');
  // A node in a collapsed stack resolves to a host, so a link to another folded stack is no
  // obstacle at this step.
  const isUnfolded = (id: string) => tiesStacks(id, byId) && resolveFoldHosts([id], nodes, byId).length === 0;
  const tied = stacks.filter(({ nodeIds }) =>
    nodeIds.some(id => neighbours.get(id)?.some(other => !nodeIds.includes(other) && isUnfolded(other))),
  );
  if (tied.length > 0) {
    return {
      ok: false,
      reason: 'unfolded-related',
      flashIds: tied.map(({ id }) => id),
      message: '该折叠堆还连着未收起的节点，请先取消，再用「折叠关联」整条收起后合并',
    };
  }
  // Selection order is kept, and mergeFoldStacks makes the first id the lead.
  return { ok: true, deckIds: hosts.map(({ id }) => id) };
}

function findRelatedStacks(
  stacks: readonly { id: string; nodeIds: string[] }[],
  componentOf: (nodeId: string) => string,
): string[] {
  const stacksByComponent = new Map<string, Set<string>>();
  for (const { id, nodeIds } of stacks) {
    // Members needn't be connected to each other, so one stack can appear under several
    // components.
    for (const component of new Set(nodeIds.map(componentOf))) {
      stacksByComponent.set(component, (stacksByComponent.get(component) ?? new Set()).add(id));
    }
  }
  const related = new Set(
    [...stacksByComponent.values()].filter(({ size }) => size > 1).flatMap(ids => [...ids]),
  );
  // Filtering the stacks restores selection order and names each once, even if it shares several
  // components.
  return stacks.map(({ id }) => id).filter(id => related.has(id));
}
