import { nodesById } from '../nodeIndex';
import type { CanvasConnection, CanvasNode } from '../records';
import {
  isCollapsedFoldHost,
  isFoldMember,
  isValidFoldDeck,
  isValidFoldMember,
  type NodeMap,
} from './foldLinks';

/** "upstream" leads to the nodes that feed a node, "downstream" to those that it feeds. */
export type FoldDirection = 'upstream' | 'downstream' | 'related';

export type FoldScope = 'picked' | FoldDirection;

type Neighbours = ReadonlyMap<string, readonly string[]>;

const adjacencies = new WeakMap<readonly CanvasConnection[], Partial<Record<FoldDirection, Neighbours>>>();

/** The neighbours of every node. Lists are never changed in place, so each is read once for each direction. */
export function buildAdjacency(
  connections: readonly CanvasConnection[],
  direction: FoldDirection,
): Neighbours {
  const known = adjacencies.get(connections) ?? {};
  adjacencies.set(connections, known);
  known[direction] ??= findNeighbours(connections, direction);
  return known[direction];
}

function findNeighbours(connections: readonly CanvasConnection[], direction: FoldDirection): Neighbours {
  const neighbours = new Map<string, string[]>();
  const add = (from: string, to: string) => {
    const list = neighbours.get(from);
    if (list) list.push(to);
    else neighbours.set(from, [to]);
  };
  for (const { source, target } of connections) {
    if (source === target) continue;
    if (direction !== 'upstream') add(source, target);
    if (direction !== 'downstream') add(target, source);
  }
  return neighbours;
}

/** Why a node can't be folded, in the user's words. */
export function describeFoldBlocker(node: CanvasNode | undefined): string | null {
  if (!node) return null;
  if (node.type === 'group') return '分组';
  if (node.parentId) return '分组内的节点';
  if (node.data.nodeKind) return '工作台节点';
  return node.data.status === 'error' ? '生成失败的节点' : null;
}

/** Whether a new fold may take the node. One that is folded already, or a stack of its own, stays as it is. */
export function isFoldable(node: CanvasNode | undefined): node is CanvasNode {
  return node !== undefined && !describeFoldBlocker(node) && !isFoldMember(node) && !node.data.foldStack;
}

/** The nodes that a fold request takes, and those at which it had to stop. */
export function collectFoldCandidates(
  pickedIds: readonly string[],
  scope: FoldScope,
  nodes: readonly CanvasNode[],
  connections: readonly CanvasConnection[],
): { found: string[]; skipped: string[] } {
  const byId = nodesById(nodes);
  const picked = [...new Set(pickedIds)].filter(id => isFoldable(byId.get(id)));
  if (scope === 'picked') return { found: picked, skipped: [] };

  const neighbours = buildAdjacency(connections, scope);
  // Upstream and downstream, the picked node is the one that the others fold into.
  const found = scope === 'related' ? [...picked] : [];
  const skipped: string[] = [];
  const seen = new Set(found);
  const walk = [...picked];
  for (const id of walk) {
    for (const neighbour of neighbours.get(id) ?? []) {
      if (seen.has(neighbour)) continue;
      seen.add(neighbour);
      if (isFoldable(byId.get(neighbour))) {
        found.push(neighbour);
        walk.push(neighbour);
      } else {
        skipped.push(neighbour);
      }
    }
  }
  return { found, skipped };
}

/** The host that shows a deck: the lead of its multi-stack, or the deck itself. */
function groupedHost(deck: CanvasNode, byId: NodeMap): CanvasNode {
  const lead = isValidFoldDeck(deck, byId) ? byId.get(deck.data.foldGroupOf as string) : undefined;
  return lead ?? deck;
}

/** The visible stacks that stand for the given nodes. A node that isn't folded contributes nothing. */
export function resolveFoldHosts(
  nodeIds: readonly string[],
  nodes: readonly CanvasNode[],
  byId: NodeMap = nodesById(nodes),
): string[] {
  const hosts = new Set<string>();
  for (const id of nodeIds) {
    const node = byId.get(id);
    if (!node) continue;
    if (node.data.foldStack) {
      const host = groupedHost(node, byId);
      if (host !== node || isCollapsedFoldHost(node, byId)) hosts.add(host.id);
    } else if (isValidFoldMember(node, byId)) {
      hosts.add(groupedHost(byId.get(node.data.foldedInto as string) as CanvasNode, byId).id);
    }
  }
  return [...hosts];
}
