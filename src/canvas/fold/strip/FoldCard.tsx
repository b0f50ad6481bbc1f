import { memo, useState } from 'react';
import { createPortal } from 'react-dom';
import type { NodePreview } from '@/canvas/model/nodePreview';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { zLayers } from '@/kit/zLayers';
import { FoldFace } from '../faces/FoldFace';
import { useHoverPeek } from '../faces/FoldPeek';
import { describeFace, opensPreview } from '../faces/faceKinds';
import { goToDeckCard } from '../faces/foldDeckStores';
import { foldStack } from '../foldStack';
import { CardMenu } from './CardMenu';
import styles from './strip.module.css';
import { type Ghost, ghostReturnMs, useCardDrag } from './useCardDrag';

interface FoldCardProps {
  deckId: string;
  face: NodePreview;
  index: number;
  current: boolean;
  /** The deck's title and its number of cards. */
  peekWhere: string;
  peekTotal: number;
}

function cardMenuItems(deckId: string, cardId: string, index: number): MenuItem[] {
  return [
    { key: 'preview', label: '放大预览', onSelect: () => foldStack.preview(deckId, index, 'card') },
    { key: 'jump', label: '叠卡翻到这张', onSelect: () => goToDeckCard(deckId, index) },
    { key: 'leaving', separator: true },
    { key: 'move-out', label: '移出折叠堆（回到画布）', onSelect: () => foldStack.moveOut(deckId, cardId) },
    {
      key: 'extract',
      label: '提取副本到画布（不拆原关联）',
      onSelect: () => foldStack.extractCopy(deckId, cardId),
    },
    { key: 'ending', separator: true },
    { key: 'delete', label: '删除', danger: true, onSelect: () => foldStack.deleteMember(deckId, cardId) },
  ];
}

/** One card of an opened deck. */
export const FoldCard = memo(function FoldCard(props: FoldCardProps) {
  const { deckId, face, index, current, peekWhere, peekTotal } = props;
  const [menuAt, setMenuAt] = useState<DOMRect>();
  const { ghost, onPointerDown, wasDragged } = useCardDrag(position =>
    foldStack.moveOut(deckId, face.id, position),
  );
  const { bind, peek } = useHoverPeek(() => {
    const place = `${peekWhere}，第 ${index + 1}/${peekTotal} 张`;
    return { face, lines: describeFace(face, place, '拖到画布 = 取出本体；右键 = 提取副本', '；') };
  }, 'bottom');
  const jump = () => goToDeckCard(deckId, index);

  return (
    <>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: the keys stay with the canvas */}
      <figure
        className={styles.card}
        aria-label={face.label}
        aria-current={current || undefined}
        data-index={index}
        data-lifted={ghost ? true : undefined}
        {...bind}
        onPointerDown={onPointerDown}
        onClick={() => wasDragged.current || jump()}
        onDoubleClick={() => opensPreview(face) && foldStack.preview(deckId, index, 'card')}
        onContextMenu={({ currentTarget }) => setMenuAt(currentTarget.getBoundingClientRect())}
      >
        <FoldFace item={face} playPlace="card" showName onPlay={jump} />
      </figure>
      {menuAt && (
        <CardMenu
          at={menuAt}
          items={cardMenuItems(deckId, face.id, index)}
          onClose={() => setMenuAt(undefined)}
        />
      )}
      {ghost && createPortal(<CardGhost face={face} {...ghost} />, document.body)}
      {!menuAt && peek}
    </>
  );
});

function CardGhost({ face, x, y, width, height, scale, state }: Ghost & { face: NodePreview }) {
  const style = {
    width,
    height,
    zIndex: zLayers.TOOLTIP,
    transform: `translate(${x}px, ${y}px) scale(${scale})`,
    transitionDuration: `${state === 'returning' ? ghostReturnMs : 0}ms`,
  };
  return (
    <div className={styles.ghost} style={style} data-state={state} aria-hidden>
      <FoldFace item={face} />
      <span className={styles.tip}>松手移出折叠堆</span>
    </div>
  );
}
