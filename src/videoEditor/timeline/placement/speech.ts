import { elementEnd, isCroppableElement, type TimelineElement } from '../../model/elements';
import type { SceneTracks } from '../../model/tracks';
import type { Interval } from './intervals';
import { SLIVER, type TracedPart, traceClips } from './stretches';

/** Tells what has become of the main track's clips. One that was moved to another track is still there. */
export function traceMainClips(before: SceneTracks, after: Pick<SceneTracks, 'main' | 'overlay'>) {
  const picturesOf = ({ main, overlay }: typeof after) =>
    [main, ...overlay].flatMap(track => track.elements).filter(isCroppableElement);
  const trace = traceClips(picturesOf(before), picturesOf(after));
  return (span: Interval) => trace(span).filter(({ clip }) => before.main.elements.includes(clip));
}

/** A caption keeps the words' time. It loses what was cut out under it, and goes when nothing is left. */
export function followSpeech(
  caption: TimelineElement,
  parts: readonly TracedPart[],
): readonly TimelineElement[] {
  const end = elementEnd(caption);
  const kept = parts.flatMap(part => part.kept);
  const [first] = kept;
  if (!first) return [];
  const spoken = kept.reduce((sum, part) => sum + (part.endTime - part.startTime) * part.factor, 0);
  const covered = parts.reduce(
    (sum, { clip }) => sum + Math.min(end, elementEnd(clip)) - Math.max(caption.startTime, clip.startTime),
    0,
  );
  // Rounded down, so that captions that touch never come to overlap.
  const duration = Math.floor(caption.duration + spoken - covered + 1e-6);
  if (duration < Math.min(caption.duration, SLIVER)) return [];
  const isSame = first.newStart === caption.startTime && duration === caption.duration;
  return [isSame ? caption : { ...caption, startTime: first.newStart, duration }];
}
