import { oncePer } from '@/common/oncePer';
import { mapList } from '../lists';
import { nodesById } from '../nodeIndex';
import { getNodeHeading } from '../nodePreview';
import type { CanvasNode } from '../records';
import { getFoldGroup, isCollapsedFoldHost, type NodeMap, validMemberIds } from './foldLinks';

/** The size at which a folded stack is drawn. */
export const deckCardSize = { width: 225, height: 300 };

const asCard = oncePer(
  (host: CanvasNode): CanvasNode => ({
    ...host,
    ...deckCardSize,
    style: { ...host.style, ...deckCardSize },
    // The size that the kit has measured may still be that of the open node.
    ...(host.measured && { measured: deckCardSize }),
  }),
);

/** The nodes as they are drawn: folded stacks as cards. The same node gives the same card, so that it isn't redrawn. */
export function withCollapsedFoldHostSize(nodes: CanvasNode[]): CanvasNode[] {
  const byId = nodesById(nodes);
  return mapList(nodes, node =>
    node.data.foldStack && isCollapsedFoldHost(node, byId) ? asCard(node) : node,
  );
}

/** The decks of a multi-stack from the top: the cover, the host, the others. */
export function foldGroupDeckOrder(lead: CanvasNode | undefined): string[] {
  const group = getFoldGroup(lead);
  if (!lead || !group) return [];
  const deckIds = [lead.id, ...group.deckIds];
  const { coverId } = group;
  if (!coverId || !deckIds.includes(coverId)) return deckIds;
  return [coverId, ...deckIds.filter(id => id !== coverId)];
}

/** The number of cards in a stack: the host and its members. */
export function countDeckCards(host: CanvasNode, byId: NodeMap): number {
  return 1 + validMemberIds(host, byId).length;
}

export function stackCaption(host: CanvasNode, byId: NodeMap): { name: string; suffix: string } {
  return { name: getNodeHeading(host), suffix: `· ${countDeckCards(host, byId)} 张` };
}
