import { clamp } from '@/common/numbers';
import {
  elementEnd,
  isAudibleElement,
  isMediaBacked,
  sortElements,
  type TimelineElement,
} from '../../model/elements';
import { retimeRate } from '../../model/retime';
import { type MediaTime, TICKS_PER_SECOND, toMediaTime } from '../../model/time';
import type { Interval } from './intervals';

/** A shorter piece can't be read or heard. */
export const SLIVER: MediaTime = TICKS_PER_SECOND / 20;
/** Less than a frame: the rounding of a cut. A clip may be trimmed to one frame, and drawn out again. */
const ROUNDING: MediaTime = TICKS_PER_SECOND / 200;

/** A part of a clip that an edit has left, and where it plays now. */
export interface Stretch extends Interval {
  newStart: MediaTime;
  /** The new length for each tick of the old one. */
  factor: number;
  /** The clip that plays it now. */
  clip: TimelineElement;
}

/** A clip that lies under a span, and what is left of the part that the span covers. */
export interface TracedPart {
  clip: TimelineElement;
  kept: Stretch[];
}

const mediaOf = (clip: TimelineElement) => {
  if (isMediaBacked(clip)) return clip.mediaId;
  return clip.type === 'audio' ? clip.sourceUrl : undefined;
};
const rateOf = (clip: TimelineElement) => (isAudibleElement(clip) ? retimeRate(clip) : 1);
const sourceEnd = (clip: TimelineElement) => clip.trimStart + clip.duration * rateOf(clip);

function commonStretch(before: TimelineElement, after: TimelineElement): Stretch[] {
  const whole = { startTime: before.startTime, endTime: elementEnd(before), newStart: after.startTime };
  // Elements keep their place over a clip that now plays another film, a reversed one for example.
  if (mediaOf(before) !== mediaOf(after))
    return [{ ...whole, clip: after, factor: after.duration / before.duration }];
  const [from, to] = [
    Math.max(before.trimStart, after.trimStart),
    Math.min(sourceEnd(before), sourceEnd(after)),
  ];
  const timeIn = (clip: TimelineElement, source: number) =>
    toMediaTime({ time: clip.startTime + (source - clip.trimStart) / rateOf(clip) });
  const stretch = { startTime: timeIn(before, from), endTime: timeIn(before, to) };
  if (stretch.endTime - stretch.startTime < ROUNDING) return [];
  return [{ ...stretch, newStart: timeIn(after, from), factor: rateOf(before) / rateOf(after), clip: after }];
}

/** A clip as it would have lain, had it been cut before where its pieces are cut now. */
export function cutAlike(clip: TimelineElement, pieces: readonly TimelineElement[]): TimelineElement[] {
  const end = elementEnd(clip);
  const cuts = pieces.slice(1).map(({ trimStart }) => {
    const time = toMediaTime({ time: clip.startTime + (trimStart - clip.trimStart) / rateOf(clip) });
    return clamp(time, clip.startTime, end);
  });
  return pieces.flatMap(({ id }, index) => {
    const startTime = cuts[index - 1] ?? clip.startTime;
    const duration = (cuts[index] ?? end) - startTime;
    const trimStart = clip.trimStart + Math.round((startTime - clip.startTime) * rateOf(clip));
    return duration > 0 ? { ...clip, id, startTime, duration, trimStart } : [];
  });
}

/**
 * Tells what has become of clips: the parts that are still there, in their old order. They are known by the time of
 * their film, so those that went to the new piece of a split are found too.
 */
export function traceClips(before: readonly TimelineElement[], after: readonly TimelineElement[]) {
  const clips = sortElements(before);
  const known = new Set(before.map(({ id }) => id));
  const afterById = new Map(after.map(clip => [clip.id, clip]));
  const newPieces = after.filter(clip => !known.has(clip.id));

  const trace = (clip: TimelineElement): Stretch[] => {
    const kept = afterById.get(clip.id);
    const isPiece = (piece: TimelineElement) =>
      mediaOf(piece) === mediaOf(clip) &&
      piece.trimStart >= clip.trimStart &&
      sourceEnd(piece) < sourceEnd(clip) + SLIVER &&
      // A copy plays again what its original still has.
      (!kept || piece.trimStart > sourceEnd(kept) - SLIVER || sourceEnd(piece) < kept.trimStart + SLIVER);
    return [...(kept ? [kept] : []), ...newPieces.filter(isPiece)]
      .flatMap(piece => commonStretch(clip, piece))
      .sort((a, b) => a.startTime - b.startTime);
  };
  const traced = new Map<TimelineElement, Stretch[]>();

  return ({ startTime, endTime }: Interval): TracedPart[] =>
    clips
      .filter(clip => clip.startTime < endTime && elementEnd(clip) > startTime)
      .map(clip => {
        const stretches = traced.get(clip) ?? trace(clip);
        traced.set(clip, stretches);
        return { clip, kept: stretches.flatMap(stretch => excerpt(stretch, { startTime, endTime })) };
      });
}

function excerpt(stretch: Stretch, span: Interval): Stretch[] {
  const startTime = Math.max(stretch.startTime, span.startTime);
  const endTime = Math.min(stretch.endTime, span.endTime);
  const newStart = toMediaTime({
    time: stretch.newStart + (startTime - stretch.startTime) * stretch.factor,
  });
  return endTime > startTime ? [{ ...stretch, startTime, endTime, newStart }] : [];
}
