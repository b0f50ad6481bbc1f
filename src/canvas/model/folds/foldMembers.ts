import type { CanvasNode } from '../records';
import { getFoldGroup, getFoldStack, type NodeMap, validMemberIds } from './foldLinks';

/** The ids of all that a node stands for: itself, the cards folded under it, then each piled deck with its cards. */
export function expandFoldMembers(node: CanvasNode | undefined, byId: NodeMap): string[] {
  if (!node) return [];
  const decks = (getFoldGroup(node)?.deckIds ?? [])
    .map(id => byId.get(id))
    .filter((deck): deck is CanvasNode => Boolean(getFoldStack(deck)) && deck?.data.foldGroupOf === node.id);
  return [...new Set([node, ...decks].flatMap(host => [host.id, ...validMemberIds(host, byId)]))];
}
