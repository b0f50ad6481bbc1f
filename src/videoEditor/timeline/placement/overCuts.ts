import { elementEnd, type Hold, type TimelineElement } from '../../model/elements';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { isAt, isSamePlace, listRuns, type Place } from './holds';
import { isSpeech } from './speakers';

/** A shorter sound is an effect, and goes with its own shots. */
const SHORTEST_SONG = 10 * TICKS_PER_SECOND;
/** On a single shot, only a longer one is surely none. */
const LONGEST_EFFECT = 30 * TICKS_PER_SECOND;
/** One song goes over into another when it ends at most so long before or after that begins. */
const LONGEST_TRANSITION = 5 * TICKS_PER_SECOND;

/** Whether an element lies on several shots, and not on one for most of its length. */
export const isOverCuts = (hold: Hold | undefined) =>
  hold !== undefined && (hold.take === undefined || hold.tail * 2 >= hold.length);

export const isSong = (sound: TimelineElement) =>
  sound.type === 'audio' && sound.duration >= SHORTEST_SONG && isSpeech(sound) === false;

/** By the ids of songs into which others go over, the first of those. Together they have no pause, and never play at once. */
export function findFirstSongs(
  main: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
): Map<string, TimelineElement> {
  const shots = listRuns(main.elements);
  function isSurelySong(sound: TimelineElement): boolean {
    if (!isSong(sound)) return false;
    // What is as long as its shot is the sound of that.
    const isOnShot = () => sound.duration < LONGEST_EFFECT || shots.some(shot => isSamePlace(sound, shot));
    return isOverCuts(holds.get(sound.id)) || !isOnShot();
  }
  const songs = [...sounds].filter(isSurelySong).sort((a, b) => a.startTime - b.startTime);
  const firsts = new Map<string, TimelineElement>();
  for (const song of songs) {
    const { id, startTime } = song;
    // What begins with its only shot goes with that.
    if (!isOverCuts(holds.get(id)) && shots.some(shot => shot.startTime === startTime)) continue;
    const earlier = songs.find(
      other => other.startTime < startTime && Math.abs(elementEnd(other) - startTime) <= LONGEST_TRANSITION,
    );
    if (earlier) firsts.set(id, firsts.get(earlier.id) ?? earlier);
  }
  return firsts;
}

/** Tells how far something over several shots moves with the one on which it begins: not where that leaves the others. */
export function followOverCuts(main: TimelineTrack, shots: readonly TimelineElement[]) {
  const startNow = ({ id, startTime }: TimelineElement) =>
    shots.find(shot => shot.id === id)?.startTime ?? startTime;

  return ({ startTime, duration }: Place, shot?: TimelineElement, shotNow?: TimelineElement): MediaTime => {
    const middle = main.elements.find(clip => isAt(clip, startTime + duration / 2));
    // Without the magnet, one that is trimmed begins elsewhere, and still plays at its time.
    const by = shot && shotNow?.duration === shot.duration ? shotNow.startTime - shot.startTime : 0;
    const others = middle ? startNow(middle) - middle.startTime : by;
    return Math.abs(others - by) > 2 ? 0 : by;
  };
}
