import { create } from 'zustand';

const flashMs = 1200;

const foldFlashStore = create<{ deckIds: readonly string[] }>(() => ({ deckIds: [] }));
let timer: ReturnType<typeof setTimeout> | undefined;

/** Points decks out for a moment. */
export function flashDecks(deckIds: readonly string[]): void {
  clearTimeout(timer);
  foldFlashStore.setState({ deckIds });
  timer = setTimeout(() => foldFlashStore.setState({ deckIds: [] }), flashMs);
}

export const useDeckFlash = (deckId: string) => foldFlashStore(({ deckIds }) => deckIds.includes(deckId));
