import { nodesById } from '../nodeIndex';
import type { CanvasNode } from '../records';
import { isCollapsedFoldHost, isValidFoldDeck, isValidFoldMember, type NodeMap } from './foldLinks';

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
