import { create } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Point } from '@/canvas/model/records';
import { noteCardsLeft } from '../deckViewStore';
import { rearrange } from '../stacks/rearrange';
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

function spread(deckId: string, offset: Point, keepRecollapse: boolean): boolean {
  const cardIds = deckCardIds(openDocument.nodes, deckId);
  const unfolded = unfoldAt(openDocument.nodes, deckId, offset);
  if (!unfolded || !rearrange(unfolded)) return false;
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
