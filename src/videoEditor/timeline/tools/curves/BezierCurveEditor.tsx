/*
 * Draws a cubic curve in an SVG square and lets its two inner control points be dragged. A press
 * on a handle captures the pointer, each move turns the pointer's place into a new curve that is
 * kept in local state and passed to onChange, and the release hands the last curve to onChangeEnd.
 * While no dragged curve is held, the drawing follows the value prop.
 */
import { type PointerEvent, useState } from 'react';
import type { CubicBezier } from '../../../animation/bezier';
import { clamp } from '../../../model/numbers';
import styles from './curves.module.css';

const SIZE = 216;
const MARGIN = 12;
/** The drawing has room for a curve that overshoots by half. */
const MIN_Y = -0.5;
const MAX_Y = 1.5;
const CURVE_SNAP_TARGETS = [0, 1];
const SNAP_DISTANCE = 0.06;

const INNER = SIZE - 2 * MARGIN;
const drawnX = (x: number) => MARGIN + x * INNER;
/**
 * The y axis is flipped, since SVG counts downwards. INNER is 192, so y = 1 lands at 12 + 0.25 *
 * 192 = 60 and y = 0 at 156.
 */
const drawnY = (y: number) => MARGIN + ((MAX_Y - y) / (MAX_Y - MIN_Y)) * INNER;
const point = (x: number, y: number) => `${drawnX(x)} ${drawnY(y)}`;

function curvePointAt({ clientX, clientY, shiftKey, currentTarget }: PointerEvent): [x: number, y: number] {
  const { left, top, width, height } = currentTarget.getBoundingClientRect();
  // Converts screen pixels to viewBox units first, so the result doesn't depend on the displayed
  // size: 216 px into a 432 px wide drawing is 108 units, or (108 - 12) / 192 = 0.5. Clamping
  // keeps x between 0 and 1, so the curve can't run backwards in time.
  const share = (offset: number, length: number) => clamp(((offset * SIZE) / length - MARGIN) / INNER, 0, 1);
  const y = MAX_Y - share(clientY - top, height) * (MAX_Y - MIN_Y);
  // Without Shift, 0.95 becomes 1 because it is only 0.05 away. The target may be 0, which is why
  // the fallback below is ?? and not ||.
  const target = shiftKey ? undefined : CURVE_SNAP_TARGETS.find(near => Math.abs(near - y) < SNAP_DISTANCE);
  return [share(clientX - left, width), target ?? y];
}

interface BezierCurveEditorProps {
  value: CubicBezier;
  onChange: (value: CubicBezier) => void;
  onChangeEnd: (value: CubicBezier) => void;
  onCancel: () => void;
}

export function BezierCurveEditor({ value, onChange, onChangeEnd, onCancel }: BezierCurveEditorProps) {
  // A drag keeps its own curve: read back from the keyframes, one that passes the diagonal would lose its handles.
  const [drag, setDrag] = useState<{ handle: number; curve?: CubicBezier } | null>(null);
  const [x1, y1, x2, y2] = drag?.curve ?? value;
  // Only the handles are clamped to the drawing. The curve keeps its real heights, and so does the
  // handle that isn't being dragged.
  const handles = [
    { end: 0, x: x1, y: clamp(y1, MIN_Y, MAX_Y) },
    { end: 1, x: x2, y: clamp(y2, MIN_Y, MAX_Y) },
  ];

  function press(event: PointerEvent<SVGElement>, handle: number) {
    if (event.button !== 0) return;
    event.preventDefault();
    // The svg has the move and release listeners, so capturing there keeps the drag going when the
    // pointer leaves the small circle or the drawing.
    event.currentTarget.ownerSVGElement?.setPointerCapture(event.pointerId);
    setDrag({ handle });
  }

  function move(event: PointerEvent) {
    if (!drag) return;
    const moved = curvePointAt(event);
    const curve: CubicBezier = drag.handle === 0 ? [...moved, x2, y2] : [x1, y1, ...moved];
    setDrag({ ...drag, curve });
    onChange(curve);
  }

  function end(report: (curve: CubicBezier) => void) {
    setDrag(null);
    // A press without a move has no curve, so nothing is reported. The drag read here is the one
    // from this render, which setDrag(null) doesn't change.
    if (drag?.curve) report(drag.curve);
  }

  return (
    <svg
      role="img"
      aria-label="贝塞尔曲线编辑器"
      viewBox={`0 0 ${SIZE} ${SIZE}`}
      className={styles.graph}
      data-dragging={drag ? '' : undefined}
      onPointerMove={move}
      onPointerUp={() => end(onChangeEnd)}
      onPointerCancel={() => end(onCancel)}
    >
      <rect
        className={styles.unit}
        x={drawnX(0)}
        y={drawnY(1)}
        width={INNER}
        height={drawnY(0) - drawnY(1)}
      />
      <path className={styles.diagonal} d={`M${point(0, 0)}L${point(1, 1)}`} />
      <path className={styles.curve} d={`M${point(0, 0)}C${point(x1, y1)} ${point(x2, y2)} ${point(1, 1)}`} />
      {handles.map(({ end, x, y }) => (
        <g key={end}>
          <path className={styles.arm} d={`M${point(end, end)}L${point(x, y)}`} />
          <circle className={styles.end} cx={drawnX(end)} cy={drawnY(end)} r={3} />
          <circle
            className={styles.handle}
            cx={drawnX(x)}
            cy={drawnY(y)}
            r={6}
            data-curve-handle={end}
            onPointerDown={event => press(event, end)}
          />
        </g>
      ))}
    </svg>
  );
}
