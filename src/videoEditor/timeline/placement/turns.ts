import { elementEnd, type Hold, type TimelineElement } from '../../model/elements';
import { isElementMuted } from '../../model/sound';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { elementSourceSpan } from '../edits/elementPatch';
import {
  carrierOf,
  groupTakes,
  holdOnFilm,
  isSamePlace,
  overlap,
  placeOf,
  takeOf,
  withoutWait,
} from './holds';
import { startAt } from './mainTrack';
import { isInSync } from './separatedSound';
import { isSpeech } from './speakers';

/** A shorter recording may be an effect, which belongs to its moment of the shot. */
const SHORTEST_SPEECH = 2 * TICKS_PER_SECOND;

interface Speech {
  sound: TimelineElement;
  /** Before the edit. */
  was: TimelineElement;
  isMuted: boolean;
}

const lengthOf = (pieces: readonly TimelineElement[] = []) =>
  pieces.reduce((sum, { duration }) => sum + duration, 0);

/** Music and ambience may sound like speech, too. They lie under others, and only wait for each other. */
const isUnder = ({ sound, was, isMuted }: Speech, speeches: readonly Speech[]) =>
  speeches.some(
    other =>
      other.sound !== sound &&
      other.isMuted === isMuted &&
      other.was.duration <= was.duration &&
      overlap(was, other.was) * 2 > other.was.duration,
  );

/**
 * Where shots take speeches along, these never come to be heard at once: the later one waits for the end of the earlier one,
 * and its hold says how long. Answers where each is then.
 */
export function takeTurns(
  sounds: readonly TimelineElement[],
  {
    before,
    edited,
    holds,
    shots,
    gaps,
  }: {
    before: ReadonlyMap<string, TimelineElement>;
    edited: readonly TimelineTrack[];
    holds: Map<string, Hold | undefined>;
    shots: readonly TimelineElement[];
    gaps: readonly TimelineElement[];
  },
): Map<TimelineElement, TimelineElement> {
  const turns = new Map<TimelineElement, TimelineElement>();
  const found = new Map(
    edited.flatMap(({ elements }) => elements.map(({ id, startTime }) => [id, startTime])),
  );
  const isMoved = sounds.some(({ id, startTime }) => startTime !== found.get(id));
  // One that is deleted may be made anew: those that wait for it stay, unless its shot was deleted before.
  const isLeftOver = ({ id, type }: TimelineElement) =>
    type === 'audio' && !found.has(id) && gaps.some(gap => takeOf(gap) === holds.get(id)?.take);
  const earlier = [...before.values()].filter(({ type }) => type === 'audio');
  const takesBefore = groupTakes(earlier);
  const isShorter = ([take, pieces]: [string | undefined, readonly TimelineElement[]]) =>
    lengthOf(pieces) < lengthOf(takesBefore.get(take));
  const isRoom = [...groupTakes(...edited.map(({ elements }) => elements))].some(isShorter);
  if (!isMoved && !isRoom && !earlier.some(isLeftOver)) return turns;

  const isSpoken = (sound: TimelineElement) =>
    sound.type === 'audio' &&
    elementSourceSpan(sound) >= SHORTEST_SPEECH &&
    isSpeech(sound) !== false &&
    !shots.some(film => film.type === 'video' && isInSync(sound, film));
  const takes = groupTakes(shots, gaps);
  const locked = edited.flatMap(track => (track.locked ? track.elements : []));
  const muted = new Set(edited.flatMap(track => (track.muted ? track.elements.map(({ id }) => id) : [])));
  const spoken = [...locked, ...sounds].filter(isSpoken).map(sound => {
    const isMuted = muted.has(sound.id) || isElementMuted(sound);
    return { sound, was: before.get(sound.id) ?? sound, isMuted };
  });
  const speeches = spoken.map(speech => {
    const { sound } = speech;
    const isDragged = before.get(sound.id)?.startTime !== found.get(sound.id);
    const hold = isDragged ? undefined : holds.get(sound.id);
    const home = withoutWait(sound, hold);
    // What reaches behind its shot, where that was cut short, still comes before the next shot's.
    const shot = hold && isSamePlace(sound, placeOf(sound, hold, takes)) && carrierOf(hold, takes);
    return { ...speech, home, hold, turn: (shot || home).startTime, isUnder: isUnder(speech, spoken) };
  });
  speeches.sort((a, b) => a.turn - b.turn || a.was.startTime - b.was.startTime);
  const heard = speeches.filter(({ sound }) => locked.includes(sound));
  for (const speech of speeches.filter(({ sound }) => !locked.includes(sound))) {
    const { sound, was, home, hold } = speech;
    const over: Record<string, MediaTime> = {};
    let now = home;
    for (const other of heard) {
      const laid = hold?.late ? 0 : overlap(was, other.was);
      const most = Math.max(0, laid, hold?.over?.[other.sound.id] ?? 0);
      if (most > 0) over[other.sound.id] = most;
      const isAlike = speech.isMuted === other.isMuted && speech.isUnder === other.isUnder;
      if (isAlike && overlap(now, other.sound) > most) now = startAt(now, elementEnd(other.sound) - most);
    }
    const late = now.startTime - home.startTime;
    if (late || hold?.late || Object.keys(over).length > 0)
      holds.set(sound.id, { ...(hold ?? holdOnFilm(home)), late, over });
    turns.set(sound, now);
    heard.push({ ...speech, sound: now });
    heard.sort((a, b) => elementEnd(a.sound) - elementEnd(b.sound));
  }
  return turns;
}
