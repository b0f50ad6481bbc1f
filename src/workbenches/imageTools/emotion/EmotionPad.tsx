import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import { clamp } from '@/common/numbers';
import { usePointerDrag } from '@/kit/pointerDrag';
import { pointIn } from '@/kit/pointerPlace';
import { emotionFrameStyle } from './atlas';
import styles from './emotion.module.css';
import { emotionGrid, expressions } from './expressions';

interface EmotionPadProps {
  row: number;
  col: number;
  onChange(cell: { row: number; col: number }): void;
}

const steps: Partial<Record<string, [rows: number, cols: number]>> = {
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
};

const inGrid = (index: number) => clamp(index, 0, emotionGrid - 1);

/** All expressions in a grid. Dragging over them goes from one mood to the next. */
export function EmotionPad({ row, col, onChange }: EmotionPadProps) {
  const pad = useRef<HTMLDivElement>(null);
  const drag = usePointerDrag();
  function choose(next: { row: number; col: number }) {
    if (next.row !== row || next.col !== col) onChange(next);
  }
  function follow(event: PointerEvent) {
    const area = pad.current;
    if (event.button !== 0 || !area) return;
    const at = (share: number) => inGrid(Math.floor(share * emotionGrid));
    const onMove = (pointer: Pick<MouseEvent, 'clientX' | 'clientY'>) => {
      const { x, y } = pointIn(area, pointer);
      choose({ row: at(y), col: at(x) });
    };
    onMove(event);
    drag.start(event, { onMove });
  }
  function step(event: KeyboardEvent) {
    const by = steps[event.key];
    if (!by) return;
    event.preventDefault();
    choose({ row: inGrid(row + by[0]), col: inGrid(col + by[1]) });
  }
  const shown = expressions.find(other => other.row === row && other.col === col);
  return (
    <div
      ref={pad}
      role="slider"
      tabIndex={0}
      aria-label="表情盘"
      aria-valuemin={1}
      aria-valuemax={expressions.length}
      aria-valuenow={row * emotionGrid + col + 1}
      aria-valuetext={shown?.label}
      className={styles.pad}
      onPointerDown={follow}
      onKeyDown={step}
    >
      {expressions.map(expression => (
        <i
          key={expression.key}
          title={expression.label}
          className={styles.mood}
          data-chosen={expression === shown || undefined}
          style={emotionFrameStyle(expression)}
        />
      ))}
    </div>
  );
}
