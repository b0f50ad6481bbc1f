/*
 * A slider over a list of allowed durations instead of a continuous range. Pointer and keys both
 * end in pick, which takes a place in the list and reports the seconds there if they differ from
 * the current value. The value itself belongs to the parent.
 */
import type { CSSProperties, KeyboardEvent, PointerEvent } from 'react';
import styles from './video.module.css';

interface DurationSliderProps {
  /** Seconds, the shortest first. They need not be evenly spaced. */
  options: readonly number[];
  value: number;
  onChange(seconds: number): void;
  label?: string;
}

export function DurationSlider({ options, value, onChange, label = '时长' }: DurationSliderProps) {
  const last = options.length - 1;
  // With one option or none there is nothing to slide, so handlers, focus and thumb are left out.
  // The fill is then a fixed 100%, which avoids dividing by zero.
  const isStatic = last < 1;
  // A value that isn't among the options is treated as the first place.
  const index = Math.max(0, options.indexOf(value));

  function pick(place: number) {
    // Places beyond either end are held at it, so arrow keys stop there. An empty list yields
    // undefined.
    const seconds = options[Math.min(last, Math.max(0, place))];
    if (seconds !== undefined && seconds !== value) onChange(seconds);
  }
  function pickAtPointer({ currentTarget, clientX }: PointerEvent) {
    const { left, width } = currentTarget.getBoundingClientRect();
    // Stops are evenly spread even if the seconds aren't. For 5, 10 and 30, a pointer at 30% gives
    // 0.6, rounded to place 1: 10 seconds.
    pick(Math.round(((clientX - left) / width) * last));
  }
  const handlers = {
    tabIndex: 0,
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      // Keeps the moves coming when the pointer leaves the track, and marks the drag for
      // onPointerMove, which ignores mere hovering.
      event.currentTarget.setPointerCapture(event.pointerId);
      pickAtPointer(event);
    },
    onPointerMove(event: PointerEvent) {
      if (event.currentTarget.hasPointerCapture(event.pointerId)) pickAtPointer(event);
    },
    onKeyDown(event: KeyboardEvent) {
      const [before, after] = [index - 1, index + 1];
      const place = {
        ArrowLeft: before,
        ArrowDown: before,
        ArrowRight: after,
        ArrowUp: after,
        Home: 0,
        End: last,
      }[event.key];
      // Other keys, such as Tab, keep their usual effect.
      if (place === undefined) return;
      event.preventDefault();
      pick(place);
    },
  };
  return (
    <div className={styles.duration}>
      <span>{label}</span>
      <b>{value}s</b>
      {/* biome-ignore lint/a11y/useFocusableInteractive: it takes the focus whenever there is a choice */}
      <div
        role="slider"
        aria-label={label}
        aria-valuemin={options[0]}
        aria-valuemax={options[last]}
        aria-valuenow={value}
        aria-valuetext={`${value}秒`}
        className={styles.track}
        style={{ '--fill': `${isStatic ? 100 : (index / last) * 100}%` } as CSSProperties}
        {...(!isStatic && handlers)}
      >
        {!isStatic && <i />}
      </div>
      {!isStatic &&
        [options[0], options[last]].map(seconds => (
          <small className="cx-fine" key={seconds}>
            {seconds}s
          </small>
        ))}
    </div>
  );
}
