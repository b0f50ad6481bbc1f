import { getNodeAbsolutePosition, offsetBetween, shifted } from '../geometry';
import { mapList } from '../lists';
import { withData } from '../nodeData';
import { nodesById } from '../nodeIndex';
import type { CanvasNode, FoldGroup, Point } from '../records';
import { getFoldGroup, isValidFoldDeck } from './foldLinks';

function moved(node: CanvasNode, by: Point): CanvasNode {
  return { ...node, position: shifted(node.position, by) };
}

/** Gathers fold stacks behind the first of them. */
export function mergeFoldStacks(nodes: CanvasNode[], hostIds: readonly string[]): CanvasNode[] {
  const byId = nodesById(nodes);
  const [leadId, ...deckIds] = [...new Set(hostIds)].filter(id => {
    const data = byId.get(id)?.data;
    return data?.foldStack && !data.foldGroup && !data.foldGroupOf;
  });
  if (!leadId || deckIds.length === 0) return nodes;
  return nodes.map(node => {
    if (node.id === leadId) {
      return withData(node, { foldGroup: { deckIds, anchor: getNodeAbsolutePosition(node, nodes) } });
    }
    if (!deckIds.includes(node.id)) return node;
    return { ...withData(node, { foldGroupOf: leadId }), hidden: true, selected: false };
  });
}

/** Lets the hidden decks follow when the host of their multi-stack has moved. */
export function syncFoldGroupAnchor(nodes: CanvasNode[], leadId: string): CanvasNode[] {
  const lead = nodesById(nodes).get(leadId);
  const group = getFoldGroup(lead);
  if (!lead || !group) return nodes;
  const anchor = getNodeAbsolutePosition(lead, nodes);
  const offset = offsetBetween(group.anchor, anchor);
  if (offset.x === 0 && offset.y === 0) return nodes;
  return nodes.map(node => {
    if (node === lead) {
      const home = group.home && { home: shifted(group.home, offset) };
      return withData(node, { foldGroup: { ...group, anchor, ...home } });
    }
    const isDeck = node.data.foldGroupOf === leadId && group.deckIds.includes(node.id);
    return isDeck ? moved(node, offset) : node;
  });
}

/** Brings the anchors of all multi-stacks up to date, after any nodes have moved. */
export function syncFoldGroupAnchors(nodes: CanvasNode[]): CanvasNode[] {
  const leadIds = nodes.filter(({ data }) => data.foldGroup).map(({ id }) => id);
  return leadIds.reduce(syncFoldGroupAnchor, nodes);
}

/** Brings the anchor of a deck's multi-stack up to date, before the deck is changed inside it or moved out of it. */
export function syncDeckGroupAnchor(nodes: CanvasNode[], deckId: string): CanvasNode[] {
  const byId = nodesById(nodes);
  const deck = byId.get(deckId);
  return deck && isValidFoldDeck(deck, byId)
    ? syncFoldGroupAnchor(nodes, deck.data.foldGroupOf as string)
    : nodes;
}

function showReleasedDeck(deck: CanvasNode): CanvasNode {
  return { ...withData(deck, { foldGroupOf: undefined }), hidden: false };
}

/**
 * Takes a deck out of its multi-stack. A host that leaves hands the others over to the next deck, in its own place. One that
 * stays there, as it is dissolved, lets that deck stand in its own.
 */
export function releaseDeckFromGroup(
  nodes: CanvasNode[],
  leadId: string,
  deckId: string,
  { stays = false } = {},
): CanvasNode[] {
  const synced = syncFoldGroupAnchor(nodes, leadId);
  const lead = nodesById(synced).get(leadId);
  const group = getFoldGroup(lead);
  if (!lead || !group) return nodes;
  if (deckId === leadId) return handOver(synced, lead, group, stays);
  if (!group.deckIds.includes(deckId)) return nodes;

  const deckIds = group.deckIds.filter(id => id !== deckId);
  return synced.map(node => {
    if (node.id === deckId) return showReleasedDeck(node);
    if (node !== lead) return node;
    return withData(node, { foldGroup: deckIds.length > 0 ? { ...group, deckIds } : undefined });
  });
}

function handOver(nodes: CanvasNode[], lead: CanvasNode, group: FoldGroup, stays: boolean): CanvasNode[] {
  const byId = nodesById(nodes);
  const [nextId, ...deckIds] = group.deckIds.filter(id => byId.get(id)?.data.foldGroupOf === lead.id);
  return nodes.map(node => {
    if (node === lead) return withData(node, { foldGroup: undefined });
    if (node.id === nextId) {
      const free = showReleasedDeck(node);
      if (deckIds.length === 0) return free;
      const home = getNodeAbsolutePosition(node, nodes);
      const anchor = stays ? home : getNodeAbsolutePosition(lead, nodes);
      const hasCover = group.coverId !== undefined && [nextId, ...deckIds].includes(group.coverId);
      const foldGroup = { deckIds, anchor, home, ...(hasCover && { coverId: group.coverId }) };
      return moved(withData(free, { foldGroup }), offsetBetween(home, anchor));
    }
    return deckIds.includes(node.id) ? withData(node, { foldGroupOf: nextId }) : node;
  });
}

/** Takes a stack out of its multi-stack before it is unfolded or dissolved. */
export function leaveFoldGroup(nodes: CanvasNode[], id: string): CanvasNode[] {
  const byId = nodesById(nodes);
  const node = byId.get(id);
  if (!node) return nodes;
  if (node.data.foldGroup) return releaseDeckFromGroup(nodes, id, id, { stays: true });
  if (!node.data.foldGroupOf) return nodes;
  return isValidFoldDeck(node, byId)
    ? releaseDeckFromGroup(nodes, node.data.foldGroupOf as string, id)
    : mapList(nodes, other => (other === node ? showReleasedDeck(other) : other));
}
