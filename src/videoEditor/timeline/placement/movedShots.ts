import { elementEnd, sortElements, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { beginOf } from './leftBehind';
import { byId, startAt } from './mainTrack';
import { ROUNDING, takeOf } from './takes';

/** A cut before and after an edit. `packed` is `after` with its main track packed. */
export type EditedTracks = Record<'before' | 'after' | 'packed', SceneTracks>;

/** What an edit has done to the shots. */
export type MovedShots = ReturnType<typeof compareShots>;

export function compareShots({ before, after, packed }: EditedTracks) {
  const shotsBefore = sortElements(before.main.elements);
  const shots = sortElements(packed.main.elements);
  const [known, now] = [byId(shotsBefore), byId(shots)];
  /** Those that the hand has moved or put in. Trimming one doesn't move it. */
  const moved = after.main.elements.filter(({ id, startTime, duration }) => {
    const shot = known.get(id);
    return !shot || (shot.startTime !== startTime && shot.duration === duration);
  });
  const movedIds = new Set(moved.map(({ id }) => id));
  const isInPlace = ({ id }: TimelineElement) => now.has(id) && !movedIds.has(id);
  /** How far packing and other shots have moved this one. */
  const shiftOf = ({ id, startTime }: TimelineElement) => (now.get(id)?.startTime ?? startTime) - startTime;
  /** Whether the same shots are there, in the same order. */
  const isTrim =
    shots.length === shotsBefore.length && shots.every(({ id }, at) => id === shotsBefore[at]?.id);
  const listLast = (list: readonly TimelineElement[]) =>
    new Map(list.map(({ id }, at) => [id, list.slice(at - 1, at).map(takeOf)[0]]));
  const [lastBefore, lastNow] = [listLast(shotsBefore), listLast(shots)];
  const takesBefore = new Set(shotsBefore.map(takeOf));
  return {
    isTrim,
    /** Whether a shot has come to where it is. Pieces of one that was there haven't, nor those that only gave way. */
    hasCome: (shot: TimelineElement) =>
      known.has(shot.id)
        ? !isInPlace(shot) && lastBefore.get(shot.id) !== lastNow.get(shot.id)
        : !takesBefore.has(takeOf(shot)),
    shotsBefore,
    shots,
    moved,
    isThere: ({ id }: TimelineElement) => now.has(id),
    isInPlace,
    shiftOf,
    /** Where the shots that stood behind a time begin now. */
    seamAt(time: MediaTime): MediaTime | undefined {
      const next = shotsBefore.find(shot => shot.startTime >= time - ROUNDING && isInPlace(shot));
      return next && next.startTime + shiftOf(next);
    },
    /** Keeps an element's distance to the last shot before a time. One that is drawn out pushes on what waits behind it. */
    followShotBefore(element: TimelineElement, time: MediaTime): TimelineElement {
      const last = shotsBefore.findLast(shot => elementEnd(shot) <= time + ROUNDING && isInPlace(shot));
      const grown = last ? (now.get(last.id)?.duration ?? 0) - last.duration : 0;
      // But what lay further behind on a deleted shot is reached by drawing out the new one.
      const isPushed = isTrim && element.waiting && beginOf(element.waiting) >= 0;
      return last ? startAt(element, element.startTime + shiftOf(last) + (isPushed ? grown : 0)) : element;
    },
  };
}
