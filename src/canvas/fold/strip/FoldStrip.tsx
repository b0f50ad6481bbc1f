import { usePopoverStack } from '@/kit/overlays/overlayStack';
import type { DeckStripState } from '../deckViewStore';
import { deckName, useDeckFaces } from '../faces/foldDeckStores';
import { CardShelf } from './CardShelf';
import { DeckPanel } from './DeckPanel';
import { FoldStripLayoutToggle } from './FoldStripLayoutToggle';
import styles from './strip.module.css';
import { closeStrip } from './stripState';

const card = { width: 160, height: 160 };

/** A deck's cards, spread out beside it. */
export function FoldStrip({ deckId, phase }: DeckStripState) {
  const faces = useDeckFaces(deckId);
  usePopoverStack(phase !== 'closing', closeStrip);
  if (faces.length === 0) return null;
  const title = `${deckName(faces)}折叠堆`;
  return (
    <DeckPanel
      nodeId={deckId}
      reach={1.1}
      className="fold-strip"
      aria-label={title}
      data-phase={phase}
      onDismiss={closeStrip}
    >
      <header className={styles.head}>
        <p>
          <strong>{title}</strong> · 横向预览 {faces.length} 张 · 单击翻到 · 双击打开 · 拖出去移出 · 右键更多
        </p>
        <FoldStripLayoutToggle />
      </header>
      <CardShelf deckId={deckId} card={card} columns={5} />
    </DeckPanel>
  );
}
