import type { Keyframe, KeyframeHandle } from '../model/keyframes';
import { clamp } from '../model/numbers';
import { type MediaTime, toMediaTime } from '../model/time';

export interface Segment {
  leftKey: Keyframe;
  rightKey: Keyframe;
}

/** x1, y1, x2, y2 of a timing curve from (0, 0) to (1, 1). */
export type CubicBezier = [x1: number, y1: number, x2: number, y2: number];

export interface SegmentHandles {
  /** Belongs to the left key. */
  rightHandle: KeyframeHandle;
  /** Belongs to the right key. */
  leftHandle: KeyframeHandle;
}

export type ControlValues = [number, number, number, number];

const FLAT_SEGMENT_EPSILON = 1e-6;

/** Enough for less than a tick in a segment of a day. */
const BISECTIONS = 40;

/** A missing handle lies on the straight line, a third of the way along. */
function segmentHandles({ leftKey, rightKey }: Segment): SegmentHandles {
  const dt = (rightKey.time - leftKey.time) / 3;
  const dv = (rightKey.value - leftKey.value) / 3;
  return {
    rightHandle: leftKey.rightHandle ?? { dt, dv },
    leftHandle: rightKey.leftHandle ?? { dt: -dt, dv: -dv },
  };
}

export function controlPoints({ leftKey, rightKey }: Segment): {
  times: ControlValues;
  values: ControlValues;
} {
  const { rightHandle, leftHandle } = segmentHandles({ leftKey, rightKey });
  return {
    times: [leftKey.time, leftKey.time + rightHandle.dt, rightKey.time + leftHandle.dt, rightKey.time],
    values: [leftKey.value, leftKey.value + rightHandle.dv, rightKey.value + leftHandle.dv, rightKey.value],
  };
}

export function cubicAt([p0, p1, p2, p3]: ControlValues, progress: number): number {
  const rest = 1 - progress;
  return rest ** 3 * p0 + 3 * rest ** 2 * progress * p1 + 3 * rest * progress ** 2 * p2 + progress ** 3 * p3;
}

/** The progress along the curve at which it reaches a time. */
export function progressAtTime(times: ControlValues, time: MediaTime): number {
  let [low, high] = [0, 1];
  for (let count = 0; count < BISECTIONS; count++) {
    const middle = (low + high) / 2;
    if (cubicAt(times, middle) < time) low = middle;
    else high = middle;
  }
  return (low + high) / 2;
}

interface ScaledSegment extends Segment {
  /** The height that the curve editor gives a segment between two equal values. */
  referenceSpanValue?: number;
}

function segmentSize({
  leftKey,
  rightKey,
  referenceSpanValue = 0,
}: ScaledSegment): { span: MediaTime; valueSpan: number } | null {
  const span = rightKey.time - leftKey.time;
  const delta = rightKey.value - leftKey.value;
  if (span === 0) return null;
  if (Math.abs(delta) > FLAT_SEGMENT_EPSILON) return { span, valueSpan: delta };
  return referenceSpanValue > FLAT_SEGMENT_EPSILON ? { span, valueSpan: referenceSpanValue } : null;
}

export function keyframeSegmentToCubicBezier(segment: ScaledSegment): CubicBezier | null {
  const size = segmentSize(segment);
  if (!size) return null;
  const { rightHandle, leftHandle } = segmentHandles(segment);
  return [
    clamp(rightHandle.dt / size.span, 0, 1),
    rightHandle.dv / size.valueSpan,
    clamp(1 + leftHandle.dt / size.span, 0, 1),
    1 + leftHandle.dv / size.valueSpan,
  ];
}

/** Limits x only: a curve may overshoot its values. */
export function cubicBezierToKeyframeHandles({
  cubicBezier: [x1, y1, x2, y2],
  ...segment
}: ScaledSegment & { cubicBezier: Readonly<CubicBezier> }): SegmentHandles | null {
  const size = segmentSize(segment);
  if (!size) return null;
  const handle = (x: number, y: number) => ({
    dt: toMediaTime({ time: size.span * x }),
    dv: size.valueSpan * y,
  });
  return { rightHandle: handle(clamp(x1, 0, 1), y1), leftHandle: handle(clamp(x2, 0, 1) - 1, y2 - 1) };
}
