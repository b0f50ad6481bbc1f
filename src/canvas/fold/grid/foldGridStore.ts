import { create } from 'zustand';
import { countDeckCards, foldGroupDeckOrder, stackCaption } from '@/canvas/model/folds/deckCard';
import { getFoldStack, isValidFoldDeck } from '@/canvas/model/folds/foldLinks';
import { nodesById } from '@/canvas/model/nodeIndex';
import { isEqual } from '@/canvas/model/plainValues';
import type { CanvasNode } from '@/canvas/model/records';

export interface GridDeck {
  deckId: string;
  label: string;
  count: number;
}

interface FoldGridView {
  leadId: string;
  decks: GridDeck[];
  total: number;
}

export interface FoldGridState {
  leadId: string;
  view: FoldGridView;
  /** The deck whose cards are shown in place of all decks. */
  focusDeckId: string | null;
}

/** The one multi-stack that is open. */
export const foldGridStore = create<{ grid: FoldGridState | null }>(() => ({ grid: null }));

export const getGridLeadId = () => foldGridStore.getState().grid?.leadId;
export const closeGrid = () => foldGridStore.setState({ grid: null });

export function setGridFocus(focusDeckId: string | null): void {
  foldGridStore.setState(({ grid }) => ({ grid: grid && { ...grid, focusDeckId } }));
}

export function buildFoldGridView(nodes: readonly CanvasNode[], leadId: string): FoldGridView | null {
  const byId = nodesById(nodes);
  const lead = byId.get(leadId);
  if (!lead?.data.foldGroup || !getFoldStack(lead)) return null;
  const decks = foldGroupDeckOrder(lead)
    .flatMap(id => byId.get(id) ?? [])
    .filter(deck => getFoldStack(deck) && (deck === lead || isValidFoldDeck(deck, byId)))
    .map(deck => ({
      deckId: deck.id,
      label: stackCaption(deck, byId).name,
      count: countDeckCards(deck, byId),
    }));
  return { leadId, decks, total: decks.reduce((sum, { count }) => sum + count, 0) };
}

/** The deck is about to get another host, and its row stays open. */
export function followGridSuccession(fromId: string, toId: string): void {
  if (foldGridStore.getState().grid?.focusDeckId === fromId && fromId !== toId) setGridFocus(toId);
}

/** Keeps the open grid true to the nodes, also when another deck has taken the lead. */
export function refreshGrid(nodes: readonly CanvasNode[]): void {
  const { grid } = foldGridStore.getState();
  if (!grid) return;
  const known = new Set(grid.view.decks.map(({ deckId }) => deckId));
  const heir = () => nodes.find(node => foldGroupDeckOrder(node).some(id => known.has(id)))?.id ?? '';
  const view = buildFoldGridView(nodes, grid.leadId) ?? buildFoldGridView(nodes, heir());
  const focusDeckId = view?.decks.some(({ deckId }) => deckId === grid.focusDeckId) ? grid.focusDeckId : null;
  const next = view && { leadId: view.leadId, view, focusDeckId };
  if (!isEqual(next, grid)) foldGridStore.setState({ grid: next });
}
