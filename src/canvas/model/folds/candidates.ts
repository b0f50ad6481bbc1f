import { buildAdjacency, type WalkDirection } from '../adjacency';
import { nodesById } from '../nodeIndex';
import type { CanvasConnection, CanvasNode } from '../records';
import { isFoldMember } from './foldLinks';

export type FoldScope = 'picked' | WalkDirection;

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
