import { ChevronLeft, Layers } from 'lucide-react';
import { useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { holdsPoint } from '@/canvas/model/boxes';
import { deckCardSize } from '@/canvas/model/folds/deckCard';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import type { ClientPoint } from '@/canvas/view/neighbours';
import { Button } from '@/kit/controls/Button';
import { useModalStack } from '@/kit/overlays/overlayStack';
import { zLayers } from '@/kit/zLayers';
import { DeckCards } from '../deck/DeckCards';
import { foldStack } from '../foldStack';
import { CardMenu } from '../strip/CardMenu';
import { CardShelf } from '../strip/CardShelf';
import { DeckPanel } from '../strip/DeckPanel';
import { FoldStripLayoutToggle } from '../strip/FoldStripLayoutToggle';
import panelStyles from '../strip/strip.module.css';
import { closeGrid, type FoldGridState, type GridDeck, setGridFocus } from './foldGridStore';
import styles from './grid.module.css';
import { buildGridDeckMenuItems } from './gridDeckMenu';

const mostColumns = 10;

/** A multi-stack, opened beside its card: all its decks, or the cards of one. */
export function FoldGrid({ leadId, view: { decks }, focusDeckId }: FoldGridState) {
  useModalStack(true, closeGrid);
  const focused = decks.find(({ deckId }) => deckId === focusDeckId);
  const columns = `repeat(${Math.min(decks.length, mostColumns)}, auto)`;
  return (
    <DeckPanel nodeId={leadId} className="fold-grid-panel" aria-label="多折叠堆" onDismiss={closeGrid}>
      {focused ? (
        <FoldGridDeckRow {...focused} />
      ) : (
        <>
          <header className={panelStyles.head}>
            <p>
              <strong>多折叠堆</strong> · 第一层展示 {decks.length} 个单折叠堆
            </p>
          </header>
          <div className={styles.decks} style={{ gridTemplateColumns: columns }}>
            {decks.map(deck => (
              <DeckTile key={deck.deckId} leadId={leadId} deck={deck} />
            ))}
          </div>
        </>
      )}
    </DeckPanel>
  );
}

function FoldGridDeckRow({ deckId, label, count }: GridDeck) {
  return (
    <>
      <header className={panelStyles.head}>
        <Button variant="ghost" size="sm" iconLeft={<ChevronLeft />} onClick={() => setGridFocus(null)}>
          返回
        </Button>
        <p>
          <strong>{label}折叠堆</strong> · {count} 张
        </p>
        <FoldStripLayoutToggle />
      </header>
      <CardShelf deckId={deckId} card={deckCardSize} columns={6} />
    </>
  );
}

function DeckTile({ leadId, deck }: { leadId: string; deck: GridDeck }) {
  const { deckId, label, count } = deck;
  const tile = useRef<HTMLElement>(null);
  const [menuAt, setMenuAt] = useState<DOMRect>();
  const [marker, setMarker] = useState<{ left: number; top: number }>();

  function dropDeck(at: ClientPoint) {
    const panel = tile.current?.closest('.fold-grid-panel')?.getBoundingClientRect();
    if (panel && holdsPoint(panel, { x: at.clientX, y: at.clientY })) return;
    foldStack.dragDeckOutOfGroup(leadId, deckId, canvasViewport.screenToFlow(at));
  }

  return (
    <>
      <figure
        ref={tile}
        className={styles.tile}
        style={deckCardSize}
        onContextMenu={({ currentTarget }) => setMenuAt(currentTarget.getBoundingClientRect())}
      >
        <DeckCards
          deckId={deckId}
          variant="grid"
          onTap={() => foldStack.focusGridDeck(leadId, deckId)}
          onDragOut={dropDeck}
          onDragOutMove={at => setMarker(at && { left: at.clientX, top: at.clientY })}
        />
        <figcaption>
          <span>{label}</span> · {count} 张
        </figcaption>
      </figure>
      {menuAt && (
        <CardMenu
          at={menuAt}
          placement="right"
          items={buildGridDeckMenuItems(leadId, deck, foldStack)}
          onClose={() => setMenuAt(undefined)}
        />
      )}
      {marker &&
        createPortal(
          <div
            className={styles.marker}
            style={{
              ...marker,
              ...deckCardSize,
              scale: canvasViewport.current().zoom,
              zIndex: zLayers.TOOLTIP,
            }}
          >
            <Layers />
            {label}
          </div>,
          document.body,
        )}
    </>
  );
}
