import { create } from 'zustand';
import { changeNodes } from '@/canvas/model/commands/changeNodes';
import { nodesById } from '@/canvas/model/nodeIndex';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode, Point } from '@/canvas/model/records';
import { reparentDropped } from '@/canvas/model/reparent';
import { keepFed } from '@/canvas/view/flow/grouping/keepFed';
import { growToHoldMembers } from '@/canvas/view/groups/arrangeGroup';
import { noteCardsLeft } from '../deckViewStore';
import { deckCardIds } from '../stacks/stackLists';
import { closeStrip } from '../strip/stripState';
import { createFreeTest, noOffset, planUnfoldLayout, unfoldAt } from './planUnfoldLayout';
import { rememberUnfolded } from './recollapse';

export interface UnfoldPreview {
  deckId: string;
  offset: Point;
}

/** A deck that waits for the user to find it a free place. */
export const unfoldPreviewStore = create<{ preview: UnfoldPreview | null }>(() => ({ preview: null }));

export const cancelUnfoldPreview = () => unfoldPreviewStore.setState({ preview: null });

/** Cards that come out where their deck stood stay in its group, which holds them all. Elsewhere they belong to what is there. */
function settle(nodes: CanvasNode[], cardIds: readonly string[], isInPlace: boolean): CanvasNode[] {
  const groupId = nodesById(nodes).get(cardIds[0] ?? '')?.parentId;
  if (!isInPlace) return reparentDropped(nodes, new Set(cardIds));
  return groupId ? growToHoldMembers(nodes, groupId) : nodes;
}

function spread(deckId: string, offset: Point, keepRecollapse: boolean): boolean {
  const cardIds = deckCardIds(openDocument.nodes, deckId);
  const unfolded = unfoldAt(openDocument.nodes, deckId, offset);
  if (!unfolded) return false;
  if (!changeNodes(...keepFed(openDocument, settle(unfolded, cardIds, offset === noOffset)))) return false;
  noteCardsLeft(deckId, cardIds);
  if (keepRecollapse) rememberUnfolded({ key: deckId, nodeIds: cardIds });
  return true;
}

/**
 * Lays a deck's cards out as they stood, and answers whether it did. When others stand there now, the user is asked for
 * another place, unless the deck is given up for good.
 */
export function unfold(deckId: string, { keepRecollapse = true } = {}): boolean {
  const { nodes } = openDocument;
  const plan = planUnfoldLayout(nodes, deckId);
  if (plan.length === 0 || isCanvasReadonly()) return false;
  if (!keepRecollapse || createFreeTest(nodes, plan)(noOffset))
    return spread(deckId, noOffset, keepRecollapse);
  closeStrip({ atOnce: true });
  unfoldPreviewStore.setState({ preview: { deckId, offset: noOffset } });
  return false;
}

export function commitUnfoldAt(deckId: string, offset: Point): void {
  cancelUnfoldPreview();
  spread(deckId, offset, true);
}
