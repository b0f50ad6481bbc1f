import { create } from 'zustand';
import { foldPlayback } from './faces/foldPlayback';

export interface DeckStripState {
  deckId: string;
  /** The cards are seen only while it is "open". */
  phase: 'opening' | 'open' | 'closing';
}

export interface FoldLightboxItem {
  id: string;
  /** Among all cards of the deck, also those without a picture. */
  deckIndex: number;
  url: string;
  title: string;
}

interface DeckLightboxState {
  deckId: string;
  items: FoldLightboxItem[];
  index: number;
}

interface DeckTextPreview {
  nodeId: string;
  title: string;
  text: string;
}

interface DeckViews {
  strip: DeckStripState | null;
  lightbox: DeckLightboxState | null;
  textPreview: DeckTextPreview | null;
}

const nothingOpen: DeckViews = { strip: null, lightbox: null, textPreview: null };

/** The cards and strips that are open just now. The document doesn't keep them. */
export const deckViewStore = create<DeckViews>(() => nothingOpen);

export const clearDeckViews = () => deckViewStore.setState(nothingOpen);

/** Closes what still shows or plays these cards as the deck's. */
export function noteCardsLeft(deckId: string, cardIds: readonly string[]): void {
  const { lightbox, textPreview } = deckViewStore.getState();
  if (lightbox?.deckId === deckId) deckViewStore.setState({ lightbox: null });
  if (textPreview && cardIds.includes(textPreview.nodeId)) deckViewStore.setState({ textPreview: null });
  foldPlayback.stopNodes(cardIds);
}
