/*
 * A slider for playing time that keeps no position of its own. A press, a drag or an arrow key is
 * turned into seconds within the sound's length and passed to `onSeek`; the bar moves when the
 * caller hands back a new `value`.
 */
import type { CSSProperties, KeyboardEvent } from 'react';
import { clamp, clampUnit } from '@/common/numbers';
import { classNames } from '@/kit/classNames';
import { usePointerDrag } from '@/kit/pointerDrag';
import styles from './progressSlider.module.css';

const keyStep = 5;

interface ProgressSliderProps {
  /** `value` and `total` are in seconds. */
  value: number;
  total: number;
  label: string;
  valueText: string;
  disabled?: boolean;
  className?: string;
  /**
   * `byKey` tells the caller that no `onDragEnd` will follow, so a key press has to be saved at
   * once.
   */
  onSeek(value: number, byKey: boolean): void;
  onDragEnd?(): void;
}

/** Where a sound stands. Press, drag or the arrow keys move it. */
export function ProgressSlider({
  value,
  total,
  label,
  valueText,
  disabled = false,
  className,
  onSeek,
  onDragEnd,
}: ProgressSliderProps) {
  const drag = usePointerDrag();
  // A length of 0, as before it is known, would divide by zero; the bar then stays empty.
  const share = total > 0 ? clampUnit(value / total) : 0;
  const limit = (seconds: number) => clamp(seconds, 0, Math.max(0, total));

  // With the bar's left edge at 100, a width of 400 and 600 seconds, a pointer at 200 gives 150. A
  // bar without width is skipped, as it has no scale.
  function seekTo(bar: Element, clientX: number) {
    const { left, width } = bar.getBoundingClientRect();
    if (width > 0) onSeek(limit(((clientX - left) / width) * total), false);
  }

  function handleKey(event: KeyboardEvent) {
    // Other keys find no direction and keep their usual effect.
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!direction || disabled) return;
    event.preventDefault();
    event.stopPropagation();
    onSeek(limit(value + direction * keyStep), true);
  }

  return (
    <div
      role="slider"
      tabIndex={disabled ? -1 : 0}
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={Math.round(total)}
      aria-valuenow={Math.round(value)}
      aria-valuetext={valueText}
      aria-disabled={disabled || undefined}
      className={classNames(styles.slider, className)}
      style={{ '--share': share } as CSSProperties}
      onPointerDown={event => {
        if (disabled || event.button !== 0) return;
        // Kept in a variable because `currentTarget` is valid just while the event is handled, and
        // the drag goes on after that.
        const bar = event.currentTarget;
        seekTo(bar, event.clientX);
        drag.start(event, { onMove: ({ clientX }) => seekTo(bar, clientX), onEnd: onDragEnd });
      }}
      onKeyDown={handleKey}
    >
      <span className={styles.track} />
    </div>
  );
}
