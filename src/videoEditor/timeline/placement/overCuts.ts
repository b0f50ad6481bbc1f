import { elementEnd, type Hold, type TimelineElement } from '../../model/elements';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { wholeOf } from './findHolds';
import { carrierOf, groupTakes, isAt, type Takes } from './holds';
import { isSpeech } from './speakers';

/** A shorter sound is an effect, and goes with its own shots. */
const SHORTEST_SONG = 10 * TICKS_PER_SECOND;
/** One song goes over into another when it ends at most so long before or after that begins. */
const LONGEST_TRANSITION = 5 * TICKS_PER_SECOND;

/** Whether an element lies on several shots, and not on one for most of its length. */
export const isOverCuts = ({ duration }: TimelineElement, hold: Hold | undefined) =>
  hold !== undefined && (hold.take === undefined || hold.tail * 2 >= duration);

/** Tells how far an edit moves what lies on several shots: with the one on which it begins, unless that leaves the others. */
export function followOverCuts({
  before: { main, audio },
  shots,
  holds,
  heirs,
}: {
  before: SceneTracks;
  /** Those of the main track, where they are now. */
  shots: readonly TimelineElement[];
  holds: ReadonlyMap<string, Hold | undefined>;
  heirs: ReadonlyMap<string, TimelineElement>;
}) {
  const sounds = audio.flatMap(track => track.elements);
  const soundTakes = groupTakes(sounds);
  const songs = sounds.filter(
    sound =>
      sound.type === 'audio' &&
      sound.duration >= SHORTEST_SONG &&
      isSpeech(sound) === false &&
      isOverCuts(sound, holds.get(sound.id)),
  );

  const startNow = ({ id, startTime }: TimelineElement) =>
    shots.find(shot => shot.id === id)?.startTime ?? startTime;

  /** Songs that go over into one another move as the first does: no silence comes between them, and no two play at once. */
  function firstSong(song: TimelineElement): TimelineElement {
    const { startTime } = song;
    const earlier = songs.find(
      other => other.startTime < startTime && Math.abs(elementEnd(other) - startTime) <= LONGEST_TRANSITION,
    );
    return earlier ? firstSong(earlier) : song;
  }

  return (element: TimelineElement, takesBefore: Takes, takes: Takes): MediaTime => {
    const first = songs.includes(element) ? firstSong(element) : element;
    const hold = holds.get(first.id);
    const shot = hold?.take && carrierOf(hold, takesBefore);
    if (!shot) return 0;
    const shotNow = heirs.get(shot.id) ?? carrierOf(hold, takes);
    // Without the magnet, one that is trimmed begins elsewhere, and still plays at its time.
    const by = shotNow?.duration === shot.duration ? shotNow.startTime - shot.startTime : 0;
    const { startTime, duration } = wholeOf(first, soundTakes);
    const middle = main.elements.find(clip => isAt(clip, startTime + duration / 2));
    const others = middle ? startNow(middle) - middle.startTime : by;
    return Math.abs(others - by) > 2 ? 0 : by;
  };
}
