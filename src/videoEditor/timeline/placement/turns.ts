import { groupBy } from '@/common/groupBy';
import { elementEnd, type Hold, sortElements, type TimelineElement } from '../../model/elements';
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
  type Place,
  placeOf,
  withoutWait,
} from './holds';
import { startAt } from './mainTrack';
import { isInSync } from './separatedSound';
import { isSpeech } from './speakers';

/** A shorter recording may be an effect, which belongs to its moment of the shot. */
const SHORTEST_SPEECH = 2 * TICKS_PER_SECOND;

/** One that was cut waits as a whole. */
interface Speech extends Place {
  first: TimelineElement;
  pieces: readonly TimelineElement[];
  /** Before the edit. */
  was: Place;
  isMuted: boolean;
}

const lengthOf = (pieces: readonly TimelineElement[] = []) =>
  pieces.reduce((sum, { duration }) => sum + duration, 0);

/** Music and ambience may sound like speech, too. They lie under others, and only wait for each other. */
const isUnder = (speech: Speech, speeches: readonly Speech[]) =>
  speeches.some(
    other =>
      other !== speech &&
      other.isMuted === speech.isMuted &&
      other.was.duration <= speech.was.duration &&
      overlap(speech.was, other.was) * 2 > other.was.duration,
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
    wholes,
    shots,
    gaps,
  }: {
    before: ReadonlyMap<string, TimelineElement>;
    edited: readonly TimelineTrack[];
    holds: Map<string, Hold | undefined>;
    wholes: ReadonlyMap<string, TimelineElement>;
    shots: readonly TimelineElement[];
    gaps: readonly TimelineElement[];
  },
): Map<TimelineElement, TimelineElement> {
  const turns = new Map<TimelineElement, TimelineElement>();
  const found = new Map(
    edited.flatMap(({ elements }) => elements.map(({ id, startTime }) => [id, startTime])),
  );
  const isMoved = sounds.some(({ id, startTime }) => startTime !== found.get(id));
  // Where one was deleted or cut shorter, those that wait for it find room.
  const takesNow = groupTakes(...edited.map(({ elements }) => elements));
  const isShorter = ([take, pieces]: [string | undefined, readonly TimelineElement[]]) =>
    lengthOf(takesNow.get(take)) < lengthOf(pieces);
  const earlier = [...before.values()].filter(({ type }) => type === 'audio');
  if (!isMoved && ![...groupTakes(earlier)].some(isShorter)) return turns;

  const isSpoken = (sound: TimelineElement) =>
    sound.type === 'audio' &&
    elementSourceSpan(sound) >= SHORTEST_SPEECH &&
    isSpeech(sound) !== false &&
    !shots.some(film => film.type === 'video' && isInSync(sound, film));
  const muted = new Set(edited.flatMap(track => (track.muted ? track.elements.map(({ id }) => id) : [])));
  const isDragged = (id: string) => before.get(id)?.startTime !== found.get(id);
  const holdOf = ({ id }: TimelineElement) => (isDragged(id) ? undefined : holds.get(id));
  function joinPieces(sounds: readonly TimelineElement[]): Speech[] {
    const speeches = groupBy(sortElements(sounds), ({ id }) =>
      isDragged(id) ? id : (wholes.get(id)?.id ?? id),
    );
    return [...speeches.values()].flatMap(pieces => {
      const [first, last] = [pieces[0], pieces.at(-1)];
      if (!first || !last) return [];
      const { startTime } = first;
      const duration = elementEnd(last) - startTime;
      const was = { startTime: (before.get(first.id) ?? first).startTime, duration };
      const isMuted = pieces.every(piece => muted.has(piece.id) || isElementMuted(piece));
      return { startTime, duration, first, pieces, was, isMuted };
    });
  }

  const takes = groupTakes(shots, gaps);
  /** What reaches behind its shot, where that was cut short, still comes before the next shot's. */
  function turnOf({ first }: Speech): MediaTime {
    const hold = holdOf(first);
    const isOnShot = hold && isSamePlace(first, placeOf(first, { ...hold, late: 0 }, takes));
    return ((isOnShot && carrierOf(hold, takes)) || first).startTime;
  }

  const atHome = new Map(sounds.filter(isSpoken).map(sound => [withoutWait(sound, holdOf(sound)), sound]));
  const speeches = joinPieces([...atHome.keys()]);
  speeches.sort((a, b) => turnOf(a) - turnOf(b) || a.was.startTime - b.was.startTime);
  const heard = joinPieces(edited.flatMap(track => (track.locked ? track.elements.filter(isSpoken) : [])));
  const all = [...heard, ...speeches];
  const under = new Set(all.filter(speech => isUnder(speech, all)));
  for (const speech of speeches) {
    const { first, was, startTime: home } = speech;
    const hold = holdOf(first);
    const over: Record<string, MediaTime> = {};
    for (const other of heard) {
      const laid = hold?.late ? 0 : overlap(was, other.was);
      const most = Math.max(0, laid, hold?.over?.[other.first.id] ?? 0);
      if (most > 0) over[other.first.id] = most;
      const isAlike = speech.isMuted === other.isMuted && under.has(speech) === under.has(other);
      if (isAlike && overlap(speech, other) > most) speech.startTime = elementEnd(other) - most;
    }
    const late = speech.startTime - home;
    for (const piece of speech.pieces) {
      const earlier = holdOf(piece);
      if (late || earlier?.late || Object.keys(over).length > 0)
        holds.set(piece.id, { ...(earlier ?? holdOnFilm(piece)), late, over });
      const sound = atHome.get(piece) ?? piece;
      turns.set(sound, startAt(sound, piece.startTime + late));
    }
    heard.push(speech);
    heard.sort((a, b) => elementEnd(a) - elementEnd(b));
  }
  return turns;
}
