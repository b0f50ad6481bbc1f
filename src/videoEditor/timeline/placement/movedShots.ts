import { elementEnd, sortElements, type TimelineElement } from '../../model/elements';
import { type MediaTime, ZERO_TIME } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { byId } from './mainTrack';
import { endOf, groupTakes, ROUNDING, shotsOf, takeOf } from './takes';

/** A cut before and after an edit. `packed` is `after` with its main track packed. */
export type EditedTracks = Record<'before' | 'after' | 'packed', SceneTracks>;

/** What an edit has done to the shots. */
export type MovedShots = ReturnType<typeof compareShots>;

export function compareShots({ before, after, packed }: EditedTracks) {
  const shotsBefore = sortElements(before.main.elements);
  const shots = sortElements(packed.main.elements);
  const [known, now] = [byId(shotsBefore), byId(shots)];
  /** A shot as it is now. Where its head was cut off, that is a new piece. */
  const shotNow = (shot: TimelineElement) =>
    now.get(shot.id) ?? shots.find(piece => takeOf(piece) === takeOf(shot) && !known.has(piece.id));
  /** How far an edit has moved the beginning of a shot. A new one has come from afar. */
  const wayOf = ({ id, startTime }: TimelineElement) => startTime - (known.get(id)?.startTime ?? -Infinity);
  const [first, ...others] = sortElements(after.main.elements).filter(shot => wayOf(shot) !== 0);
  /** Those that the hand has moved or put in. Others behind them may have given way. */
  const moved = first ? [first, ...others.filter(shot => wayOf(shot) === wayOf(first))] : [];
  /** Whether the same shots are there, in the same order. */
  const isTrim =
    shots.length === shotsBefore.length && shotsBefore.every((shot, at) => shotNow(shot) === shots[at]);
  const movedIds = new Set(isTrim ? [] : moved.map(({ id }) => id));
  const isThere = (shot: TimelineElement) => shotNow(shot) !== undefined;
  const isInPlace = (shot: TimelineElement) => isThere(shot) && !movedIds.has(shot.id);
  /** How far packing and other shots have moved this one. */
  const shiftOf = (shot: TimelineElement) => (shotNow(shot)?.startTime ?? shot.startTime) - shot.startTime;
  const takesBefore = new Set(shotsBefore.map(takeOf));
  return {
    isTrim,
    /** Whether a shot has come to where it is. Pieces of one that was there haven't. */
    hasCome: (shot: TimelineElement) =>
      movedIds.has(shot.id) && (known.has(shot.id) || !takesBefore.has(takeOf(shot))),
    shotsBefore,
    shots,
    /** All that is seen now, also above the main track. */
    takes: groupTakes(shotsOf(packed)),
    moved,
    isThere,
    isInPlace,
    shiftOf,
    /** Where the shots that stood behind a time begin now, or the film ends. */
    seamAt(time: MediaTime): MediaTime {
      const next = shotsBefore.find(shot => shot.startTime >= time - ROUNDING && isInPlace(shot));
      return next ? next.startTime + shiftOf(next) : endOf(shots);
    },
    /** How far the shots that stood before a time have moved. */
    shiftBefore(time: MediaTime): MediaTime {
      const last = shotsBefore.findLast(shot => elementEnd(shot) <= time + ROUNDING && isInPlace(shot));
      return last ? shiftOf(last) : ZERO_TIME;
    },
  };
}
