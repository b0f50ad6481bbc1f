/*
 * Shows a picture in a dialog with movable cut lines over it and cuts it along them on
 * confirmation. The dialog owns the lines, as percentages of the picture's height or width. Each
 * line only reports where it wants to go; the dialog computes the new list and stores it. The
 * picture's address comes from the free slice store, and closing goes through that store too.
 */
import { SeparatorHorizontal, SeparatorVertical, X } from 'lucide-react';
import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import { pointIn } from '@/kit/pointerPlace';
import { Spinner } from '@/kit/status/Loading';
import type { NodeView } from '../../registry/records';
import { useStagePicture } from '../stage';
import { withAddedLine, withMovedLine } from './cutLines';
import { closeFreeSlice, freeSliceStore } from './freeSliceStore';
import type { CutLines } from './grids';
import { handleFreeSlice, reportUnreadable } from './sliceActions';
import styles from './slicing.module.css';

type Direction = keyof CutLines;

/**
 * Drives both the add buttons and the drawn lines, so the two directions share one code path.
 */
const directions = [
  { direction: 'horizontal', name: '横线', Icon: SeparatorHorizontal },
  { direction: 'vertical', name: '竖线', Icon: SeparatorVertical },
] as const;

/**
 * Runs when the browser can't load the picture: without it there is nothing to lay lines on.
 */
function giveUp() {
  reportUnreadable();
  closeFreeSlice();
}

/** The user lays cut lines over a picture. Their cells become the node's grid. */
export function FreeSliceModal({ node }: { node: NodeView }) {
  const src = freeSliceStore(dialog => dialog.src);
  const picture = useStagePicture(src);
  // One line each way through the middle, which makes 2 rows × 2 columns.
  const [lines, setLines] = useState<CutLines>({ horizontal: [50], vertical: [50] });
  // Undefined stands for a change that isn't possible and leaves the lines as they are.
  const change = (direction: Direction, next: number[] | undefined) =>
    next && setLines({ ...lines, [direction]: next });

  // The dialog closes only when the slicing answers with success; otherwise it stays open with the
  // user's lines.
  async function confirm() {
    if (src && (await handleFreeSlice(node.id, src, lines))) closeFreeSlice();
  }

  const footer = (
    <>
      {directions.map(({ direction, name, Icon }) => {
        // The same result decides whether the button is enabled and becomes the new list when it
        // is pressed.
        const more = withAddedLine(lines[direction]);
        return (
          <Button
            key={name}
            variant="secondary"
            iconLeft={<Icon />}
            disabled={!more}
            onClick={() => change(direction, more)}
          >
            添加{name}
          </Button>
        );
      })}
      <span className={styles.shape}>
        {lines.horizontal.length + 1} 行 × {lines.vertical.length + 1} 列
      </span>
      <Button variant="ghost" onClick={closeFreeSlice}>
        取消
      </Button>
      <Button onClick={confirm}>确认切分</Button>
    </>
  );
  return (
    <Modal
      open
      title="自由切分"
      width={820}
      classNames={{ scrim: 'nokey' }}
      footer={footer}
      onClose={closeFreeSlice}
    >
      <div className={styles.table}>
        {picture ? (
          <div className={styles.sheet}>
            <img src={picture} alt="" draggable={false} onError={giveUp} />
            {directions.map(({ direction, name }) =>
              lines[direction].map((percent, index, all) => (
                <CutLine
                  key={`${direction} ${index}`}
                  name={`${name} ${index + 1}`}
                  direction={direction}
                  percent={percent}
                  onMove={to => change(direction, withMovedLine(all, index, to))}
                  onRemove={() => change(direction, all.toSpliced(index, 1))}
                />
              )),
            )}
          </div>
        ) : (
          <Spinner size={24} />
        )}
      </div>
    </Modal>
  );
}

interface CutLineProps {
  name: string;
  direction: Direction;
  percent: number;
  onMove(percent: number): void;
  onRemove(): void;
}

/**
 * Up and left lead towards 0%, down and right towards 100%. Both pairs work for either direction
 * of line.
 */
const keySteps: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

function CutLine({ name, direction, percent, onMove, onRemove }: CutLineProps) {
  const isHorizontal = direction === 'horizontal';

  function follow(event: PointerEvent) {
    const sheet = event.currentTarget.closest(`.${styles.sheet}`);
    // The capture is set on pointer down, so a pointer that merely hovers over the handle moves
    // nothing.
    if (!sheet || !event.currentTarget.hasPointerCapture(event.pointerId)) return;
    const { x, y } = pointIn(sheet, event);
    // A horizontal line follows the pointer's height alone, a vertical one its sideways place. A
    // quarter of the way along the sheet becomes 25.
    onMove(100 * (isHorizontal ? y : x));
  }

  function handleKey(event: KeyboardEvent) {
    const step = keySteps[event.key];
    // Keys pressed while an input method is composing neither move nor delete a line.
    if (isComposingKey(event)) return;
    // Half a percent for each press: ArrowUp takes a line from 50 to 49.5. Other keys have no step
    // and fall through to the deletion check.
    if (step) onMove(percent + step / 2);
    else if (event.key === 'Delete' || event.key === 'Backspace') onRemove();
  }

  return (
    <div
      className={styles.line}
      data-direction={direction}
      style={{ [isHorizontal ? 'top' : 'left']: `${percent}%` }}
    >
      <div
        role="slider"
        tabIndex={0}
        aria-label={name}
        aria-valuenow={Math.round(percent)}
        onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
        onPointerMove={follow}
        onKeyDown={handleKey}
      />
      <button type="button" aria-label={`删除${name}`} title="删除这条线" onClick={onRemove}>
        <X size={12} />
      </button>
    </div>
  );
}
