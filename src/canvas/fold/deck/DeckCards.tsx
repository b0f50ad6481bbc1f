import { type ComponentProps, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { NodePreview } from '@/canvas/model/nodePreview';
import { FoldFace } from '../faces/FoldFace';
import { registerSwipeHandler, useDeckFaces, useDeckIndex } from '../faces/foldDeckStores';
import styles from './deck.module.css';
import { createDeckMotion } from './deckMotion';
import { drawnCards, type Jump } from './deckPoses';
import { type DeckGestureHandlers, useDeckGesture } from './useDeckGesture';

interface DeckCardsProps extends DeckGestureHandlers {
  deckId: string;
  /** On the canvas the front card has a name, a count and a play button. */
  variant: 'canvas' | 'grid';
  peekBind?: ComponentProps<'div'>;
}

/** The current card of a deck with its neighbours fanned out behind it, to be swiped through. */
export function DeckCards({ deckId, variant, peekBind, ...handlers }: DeckCardsProps) {
  const faces = useDeckFaces(deckId);
  const current = useDeckIndex(deckId);
  const element = useRef<HTMLDivElement>(null);
  const [drawing, setDrawing] = useState<{ jump?: Jump }>({});
  const motion = useMemo(
    () => createDeckMotion({ deckId, element: () => element.current, redraw: jump => setDrawing({ jump }) }),
    [deckId],
  );
  const gesture = useDeckGesture(motion, handlers);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other faces or another index draw other cards
  useLayoutEffect(() => motion.layOut(drawing.jump), [motion, drawing, faces, current]);
  useEffect(() => registerSwipeHandler(deckId, motion.requestFlip), [deckId, motion]);
  useEffect(() => motion.stop, [motion]);

  // Cards are drawn in the deck's order and by id: a card whose role changes keeps its element, and so its picture.
  const cards = drawnCards(current, faces.length, drawing.jump).sort((a, b) => a.index - b.index);
  const ghost = faces.length === 2 ? faces[1 - current] : undefined;
  return (
    <div ref={element} className={`${styles.cards} nodrag`} {...peekBind} {...gesture}>
      {ghost && (
        <div className={styles.card} data-role="ghost" aria-hidden>
          <FoldFace item={ghost} />
        </div>
      )}
      {cards.map(({ role, index }) => {
        const face = faces[index] as NodePreview;
        const isShown = role === 0 && variant === 'canvas';
        return (
          <div key={face.id} className={styles.card} data-role={role}>
            <FoldFace
              item={face}
              playPlace={isShown ? 'deck' : undefined}
              showName={isShown}
              emptyHint={isShown}
            />
            {isShown && (
              <span className={styles.count}>
                {index + 1}/{faces.length}
              </span>
            )}
          </div>
        );
      })}
    </div>
  );
}
