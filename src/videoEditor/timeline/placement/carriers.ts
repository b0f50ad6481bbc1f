import { elementEnd, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import type { Interval } from './intervals';
import type { Stretch } from './stretches';

/** An element and the main clips that carry it, all as they were when a hand last placed one of them. */
export interface Hold {
  element: TimelineElement;
  main: TimelineTrack;
  /** All clips under a caption. Another element has its one carrier; none on several clips, or beside the film. */
  clips: readonly TimelineElement[];
  /** The track of a caption that has gone with its words. It comes back with them. */
  goneFrom?: TimelineTrack;
}

type Holds = ReadonlyMap<TimelineElement, Hold>;

// A trim that is taken back brings back the elements that it has moved. The tracks no longer tell where those were, so
// their holds are remembered for each state of the main track. Undo returns to that very state.
const holdsByMain = new WeakMap<TimelineTrack, Holds>();

/** The holds of the first of these states that has any. */
export const holdsOn = (...states: TimelineTrack[]): Holds =>
  states.map(main => holdsByMain.get(main)).find(holds => holds !== undefined) ?? new Map();
export const rememberHolds = (main: TimelineTrack, holds: Holds): void => void holdsByMain.set(main, holds);

/** Captions that have gone with their words come back with the look that all others have got meanwhile. */
export function restyleGone(
  before: TimelineTrack,
  after: TimelineTrack,
  restyle: (caption: TimelineElement) => TimelineElement,
): void {
  const holds = [...holdsOn(before)].map(([element, hold]): [TimelineElement, Hold] => [
    element,
    hold.goneFrom ? { ...hold, element: restyle(hold.element) } : hold,
  ]);
  rememberHolds(after, new Map(holds));
}

export const spanOf = (element: TimelineElement): Interval => ({
  startTime: element.startTime,
  endTime: elementEnd(element),
});

const overlap = (clip: TimelineElement, element: TimelineElement) =>
  Math.min(elementEnd(clip), elementEnd(element)) - Math.max(clip.startTime, element.startTime);

export const touches = (clip: TimelineElement, element: TimelineElement): boolean =>
  overlap(clip, element) > 0;

/** The one clip on which an element lies for most of its length. */
export const findCarrier = (clips: readonly TimelineElement[], element: TimelineElement) =>
  clips.find(clip => overlap(clip, element) * 2 > element.duration);

const clipBefore = (main: TimelineTrack, { startTime }: TimelineElement) =>
  main.elements.find(clip => elementEnd(clip) === startTime);

/** Whether its clip, which has become these stretches, still shows what an element began with. */
export function isShown({ element, clips: [clip] }: Hold, stretches: readonly Stretch[]): boolean {
  const time = Math.max(element.startTime, clip?.startTime ?? 0);
  const beginsWithClip = time === clip?.startTime && stretches.length > 0;
  return beginsWithClip || stretches.some(({ startTime, endTime }) => startTime <= time && time < endTime);
}

/** Where an element begins, now that its clip has become these stretches. */
export function startOn(
  { element, main, clips: [was] }: Hold,
  stretches: readonly Stretch[],
  mainNow: TimelineTrack,
): MediaTime {
  const [first] = stretches;
  if (!was || !first) return element.startTime;
  const lead = element.startTime - was.startTime;
  if (lead <= 0) {
    const hasStayed = mainNow.elements.some(
      ({ id, startTime }) => id === was.id && startTime === was.startTime,
    );
    if (hasStayed) return element.startTime;
    // Sound that begins before its picture is heard with it. A title that did so goes on only over the same clip.
    const start = first.clip.startTime + lead;
    if (element.type === 'audio') return Math.max(0, start);
    const [before, now] = [clipBefore(main, was), clipBefore(mainNow, first.clip)];
    if (before?.id !== now?.id) return first.clip.startTime;
    const isWithin = before && now && before.startTime <= element.startTime;
    return Math.max(isWithin ? now.startTime : 0, start);
  }
  const { startTime, endTime, newStart, factor, clip } =
    stretches.find(stretch => stretch.endTime > element.startTime) ?? stretches.at(-1) ?? first;
  // An element that began where the clip has lost its end keeps its distance from there.
  const within = Math.min(element.startTime, endTime) - startTime;
  const beyond = Math.max(0, element.startTime - endTime);
  return Math.max(clip.startTime, Math.round(newStart + within * factor) + beyond);
}
