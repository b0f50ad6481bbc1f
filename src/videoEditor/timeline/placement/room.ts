import { elementEnd, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { countLeading, normalizeIntervals } from './intervals';

/** Asks for room on a track. */
export interface TimeSpan {
  startTime: MediaTime;
  duration: MediaTime;
  /** The element that is being moved, and so is no obstacle. */
  excludeElementId?: string;
}

/** Tells for many spans whether they are free of these elements, without going through them all each time. */
export function createRoomTest(elements: readonly TimelineElement[]): (span: TimeSpan) => boolean {
  const taken = normalizeIntervals(
    elements.map(element => ({ startTime: element.startTime, endTime: elementEnd(element) })),
  );
  return span => {
    const last = taken[countLeading(taken, ({ startTime }) => startTime < elementEnd(span)) - 1];
    if (!last || last.endTime <= span.startTime) return true;
    if (span.excludeElementId === undefined) return false;
    return elements.every(
      element =>
        element.id === span.excludeElementId ||
        elementEnd(element) <= span.startTime ||
        element.startTime >= elementEnd(span),
    );
  };
}

/** A span that only touches an element fits. */
export function trackHasRoom({
  track,
  timeSpans,
}: {
  track: Pick<TimelineTrack, 'elements'>;
  timeSpans: readonly TimeSpan[];
}): boolean {
  return timeSpans.every(createRoomTest(track.elements));
}
