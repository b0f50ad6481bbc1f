import { openDocument } from '@/canvas/model/openDocument';
import { type DeckStripState, deckViewStore } from '../deckViewStore';
import { deckName, getDeckFaces } from '../faces/foldDeckStores';

/** The strip opens for one frame, in which its cards are drawn in the pose that they come from. */
const openingMs = 16;
const closingMs = 220;

let timer: ReturnType<typeof setTimeout> | undefined;

const currentStrip = () => deckViewStore.getState().strip;

function setStrip(strip: DeckStripState | null) {
  clearTimeout(timer);
  deckViewStore.setState({ strip });
  if (strip?.phase === 'opening') timer = setTimeout(() => setStrip({ ...strip, phase: 'open' }), openingMs);
  if (strip?.phase === 'closing') timer = setTimeout(() => setStrip(null), closingMs);
}

export function getStripDeckId(): string | undefined {
  const strip = currentStrip();
  return strip && strip.phase !== 'closing' ? strip.deckId : undefined;
}

export function closeStrip({ atOnce = false } = {}): void {
  const deckId = getStripDeckId();
  if (atOnce) setStrip(null);
  else if (deckId) setStrip({ deckId, phase: 'closing' });
}

export function toggleStrip(deckId: string): void {
  if (getStripDeckId() === deckId) closeStrip();
  else setStrip({ deckId, phase: 'opening' });
}

export const titleOf = (deckId: string) => `${deckName(getDeckFaces(deckId))}折叠堆`;

/** The deck is about to get another host, and its strip stays open. */
export function followSuccession(fromId: string, toId: string): void {
  const strip = currentStrip();
  if (strip?.deckId === fromId && fromId !== toId) setStrip({ ...strip, deckId: toId });
}

/** A strip ends with its deck, and when that goes into a multi-stack. */
export function closeOrphanedStrip(): void {
  const strip = currentStrip();
  if (!strip) return;
  const host = openDocument.node(strip.deckId);
  if (!host?.data.foldStack || host.hidden) setStrip(null);
}
