/*
 * Draws the song as a bar with a movable stretch and turns presses, drags and arrow keys into new
 * ranges. It holds no range of its own: each change is computed from the `range` prop or the range
 * at the press, limited by the helpers of `cropRange`, and sent through `onChange`. `onPress`
 * comes first, so the parent can silence its preview.
 */
import type { CSSProperties, KeyboardEvent, PointerEvent } from 'react';
import { usePointerDrag } from '@/kit/pointerDrag';
import { formatSongTime } from '../../../model/labels';
import styles from './crop.module.css';
import { type CropRange, clampCropEdge, moveCrop } from './cropRange';

type Edge = 'start' | 'end';

interface CropTimelineProps {
  range: CropRange;
  total: number;
  disabled: boolean;
  /** Where the preview is; nothing while it is silent. */
  position: number | undefined;
  onChange(range: CropRange): void;
  /** Called at a press, before any change. */
  onPress(): void;
}

/**
 * The ids are also written to `data-edge`, by which a press recognizes its handle.
 */
const edges: readonly { id: Edge; label: string }[] = [
  { id: 'start', label: '选段开始' },
  { id: 'end', label: '选段结束' },
];

/**
 * The results may lie outside the song; `clampCropEdge` limits them. Home on the end of 10–30 asks
 * for 0 and yields 0–6, the shortest range.
 */
const keyTargets: Record<string, (value: number, step: number, total: number) => number> = {
  ArrowLeft: (value, step) => value - step,
  ArrowDown: (value, step) => value - step,
  ArrowRight: (value, step) => value + step,
  ArrowUp: (value, step) => value + step,
  Home: () => 0,
  End: (_value, _step, total) => total,
};

/** The whole song as a bar, with the stretch that is taken from it. */
export function CropTimeline({ range, total, disabled, position, onChange, onPress }: CropTimelineProps) {
  const drag = usePointerDrag();
  // A total of 0 puts everything at the left instead of dividing by zero.
  const percent = (seconds: number) => `${total > 0 ? (seconds / total) * 100 : 0}%`;

  function press(event: PointerEvent<HTMLDivElement>) {
    // Only the primary button starts a drag.
    if (disabled || event.button !== 0 || !(event.target instanceof Element)) return;
    onPress();
    const { left, width } = event.currentTarget.getBoundingClientRect();
    if (width <= 0) return;
    // With the bar at 100, 400 wide, and a song of 200 seconds, a pointer at 300 means second 100.
    // The bar is measured once, at the press.
    const secondsAt = (clientX: number) => ((clientX - left) / width) * total;
    const pressed = secondsAt(event.clientX);
    const edge = edges.find(({ id }) => id === (event.target as HTMLElement).dataset.edge)?.id;
    const isInside = pressed >= range.start && pressed <= range.end;
    // A press outside the stretch centres it there: 0–30 in a song of 200 seconds, pressed at 100,
    // starts at 100 - 15 and becomes 85–115. A press on a handle or inside leaves it in place.
    const begun = edge || isInside ? range : moveCrop(range, total, pressed - (range.end - range.start) / 2);
    // The same object means that nothing jumped, so there is no change to report.
    if (begun !== range) onChange(begun);
    drag.start(event, {
      onMove({ clientX }) {
        // Measured from the press and applied to `begun`, not to the latest range. Rounding and
        // limits thus don't add up over a drag, and an edge that was pushed away returns when the
        // pointer does.
        const moved = secondsAt(clientX) - pressed;
        onChange(
          edge
            ? clampCropEdge(begun, total, edge, begun[edge] + moved)
            : moveCrop(begun, total, begun.start + moved),
        );
      },
    });
  }

  function handleKey(event: KeyboardEvent, edge: Edge) {
    const target = keyTargets[event.key];
    // Other keys, such as Tab, keep their usual effect.
    if (!target || disabled) return;
    event.preventDefault();
    // Keeps the key from handlers of the elements around the bar.
    event.stopPropagation();
    onPress();
    // One second per key press, ten with Shift.
    onChange(clampCropEdge(range, total, edge, target(range[edge], event.shiftKey ? 10 : 1, total)));
  }

  const selection = { left: percent(range.start), right: `calc(100% - ${percent(range.end)})` };
  return (
    <div className={styles.timeline} data-disabled={disabled || undefined} onPointerDown={press}>
      <span className={styles.selection} style={selection as CSSProperties} />
      {position !== undefined && <span className={styles.head} style={{ left: percent(position) }} />}
      {edges.map(({ id, label }) => (
        <span
          key={id}
          role="slider"
          tabIndex={disabled ? -1 : 0}
          data-edge={id}
          aria-label={label}
          aria-valuemin={0}
          aria-valuemax={Number(total.toFixed(1))}
          aria-valuenow={Number(range[id].toFixed(1))}
          aria-valuetext={formatSongTime(range[id])}
          aria-disabled={disabled || undefined}
          className={styles.handle}
          style={{ left: percent(range[id]) }}
          onKeyDown={event => handleKey(event, id)}
        />
      ))}
    </div>
  );
}
