import { nodesById } from '../nodeIndex';
import type { CanvasNode } from '../records';
import { isCollapsedFoldHost, type NodeMap, standInFor } from './foldLinks';

/** The visible stacks that stand for the given nodes. A node that isn't folded contributes nothing. */
export function resolveFoldHosts(
  nodeIds: readonly string[],
  nodes: readonly CanvasNode[],
  byId: NodeMap = nodesById(nodes),
): string[] {
  const hosts = nodeIds.flatMap(id => {
    const node = byId.get(id);
    const hostId = standInFor(id, byId);
    return hostId !== id || (node && isCollapsedFoldHost(node, byId)) ? hostId : [];
  });
  return [...new Set(hosts)];
}
