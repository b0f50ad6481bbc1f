import { Layers, LayoutGrid } from 'lucide-react';
import type { ReactNode } from 'react';
import { useHoverPeek } from '../faces/FoldPeek';
import { describeFace, opensPreview } from '../faces/faceKinds';
import { deckName, useDeckFaces, useDeckIndex } from '../faces/foldDeckStores';
import { useDeckFlash } from '../faces/foldFlashStore';
import { foldStack } from '../foldStack';
import { Pill, PillButton } from '../Pill';
import { DeckCards } from './DeckCards';
import styles from './deck.module.css';

/** The body of a fold host. One that has lost its members shows the fallback. */
export function FoldDeckView({ deckId, fallback }: { deckId: string; fallback?: ReactNode }) {
  const faces = useDeckFaces(deckId);
  const index = useDeckIndex(deckId);
  const isFlashing = useDeckFlash(deckId);
  const face = faces[index];
  const place = `${deckName(faces)}折叠堆，第 ${index + 1}/${faces.length} 张`;
  const { bind, peek } = useHoverPeek(
    () => face && { face, lines: describeFace(face, place, '左右拖动翻牌，单击打开横向预览', '，') },
  );
  if (!face || faces.length < 2) return fallback;

  return (
    <div className={styles.deck} data-deck data-no-preview data-flash={isFlashing || undefined}>
      <div className={styles.label}>
        <Layers />
        <strong>{deckName(faces)}</strong> · {faces.length} 张
      </div>
      <DeckCards
        deckId={deckId}
        variant="canvas"
        peekBind={bind}
        onTap={() => foldStack.toggleStrip(deckId)}
        onDoubleTap={() => opensPreview(face) && foldStack.preview(deckId, index)}
      />
      <Pill className={styles.actions}>
        <PillButton title="把这一堆铺回画布" onClick={() => foldStack.unfold(deckId)}>
          <LayoutGrid />
          展开
        </PillButton>
        <PillButton title="取消折叠，节点按原位置回到画布" onClick={() => foldStack.dissolve(deckId)}>
          取消
        </PillButton>
      </Pill>
      {peek}
    </div>
  );
}
