/*
 * Turns an element's keyframes into the data that the diamonds are drawn from. They are first
 * listed with full references and sorted, then those at the same time are merged into one mark.
 * Keyframe times count from the element's start, and only the pixel offset brings in its place on
 * the timeline.
 */
import { listKeyframesWithin } from '../../../animation/readKeyframes';
import type { TimelineElement } from '../../../model/elements';
import type { KeyframeRef } from '../../../model/keyframes';
import type { MediaTime } from '../../../model/time';
import { timeToPixelPosition } from '../../view/scale';

export interface TimedKeyframe {
  ref: KeyframeRef;
  /** Counted from the element's start. */
  time: MediaTime;
}

/** One diamond, and the keyframes that it stands for. */
export interface KeyframeMark {
  time: MediaTime;
  keyframes: KeyframeRef[];
}

/** By time, then by property. */
export function listTimedKeyframes(trackId: string, element: TimelineElement): TimedKeyframe[] {
  return listKeyframesWithin(element)
    .sort((a, b) => a.time - b.time || a.propertyPath.localeCompare(b.propertyPath))
    .map(({ propertyPath, id: keyframeId, time }) => ({
      ref: { trackId, elementId: element.id, propertyPath, keyframeId },
      time,
    }));
}

/**
 * Needs a list sorted by time, because a keyframe is only compared with the last mark. Times of 0,
 * 0 and 5 give two marks, the first with two keyframes. Times must be exactly equal to merge,
 * however close they look on screen.
 */
export function groupKeyframeIndicators(keyframes: readonly TimedKeyframe[]): KeyframeMark[] {
  const marks: KeyframeMark[] = [];
  for (const { ref, time } of keyframes) {
    const last = marks.at(-1);
    if (last?.time === time) last.keyframes.push(ref);
    else marks.push({ time, keyframes: [ref] });
  }
  return marks;
}

/** From the block's left edge. */
export const keyframeOffsetPx = ({ startTime }: TimelineElement, time: MediaTime, zoomLevel: number) =>
  timeToPixelPosition(startTime + time, zoomLevel) - timeToPixelPosition(startTime, zoomLevel);
