import { groupBy } from '@/common/groupBy';
import { elementEnd, type Hold, sortElements, type TimelineElement } from '../../model/elements';
import { isElementMuted } from '../../model/sound';
import type { MediaTime } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { elementSourceSpan } from '../edits/elementPatch';
import { findLeftOver } from './copiedFilm';
import {
  carrierOf,
  endOf,
  groupTakes,
  holdOnFilm,
  isSamePlace,
  lastMoment,
  overlap,
  type Place,
  placeOf,
  rateOf,
  takeOf,
  timeOf,
  withoutWait,
} from './holds';
import { byId, startAt } from './mainTrack';
import { isNoise } from './overCuts';
import { isInSync } from './separatedSound';
import type { IsMusic } from './speakers';
import { holdOfPiece, isInStep, SHORTEST_SONG, SHORTEST_SPEECH } from './wholeSounds';

/** One that was cut waits as a whole. */
interface Speech extends Place {
  first: TimelineElement;
  pieces: readonly TimelineElement[];
  /** Before the edit, unless that has pasted it. */
  was?: Place;
  isMuted: boolean;
}

/** How long two speeches were heard at once before the edit. Those that it has pasted were only beside each other. */
function overlapBefore(a: Speech, b: Speech): MediaTime {
  const areAlike = Boolean(a.was) === Boolean(b.was);
  return areAlike ? Math.max(0, overlap(a.was ?? a, b.was ?? b)) : 0;
}

const isEarlier = (a: Place, b: Place) => a.startTime < b.startTime;

/** Music and ambience may sound like speech, too. They lie under whole others, and only wait for each other. A copy isn't under its original. */
const isUnder = (speech: Speech, speeches: readonly Speech[]) =>
  speeches.some(
    other =>
      other !== speech &&
      other.isMuted === speech.isMuted &&
      !isSamePlace(speech.was ?? speech, other.was ?? other) &&
      other.duration <= speech.duration &&
      overlapBefore(speech, other) > other.duration * 0.9,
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
    chapterSongs,
    firstSongs,
    main,
    shots,
    gaps,
    isBackground,
  }: {
    before: ReadonlyMap<string, TimelineElement>;
    edited: readonly TimelineTrack[];
    holds: Map<string, Hold | undefined>;
    wholes: ReadonlyMap<string, TimelineElement>;
    chapterSongs: ReadonlySet<TimelineElement>;
    firstSongs: ReadonlyMap<string, TimelineElement>;
    main: readonly TimelineElement[];
    shots: readonly TimelineElement[];
    gaps: readonly TimelineElement[];
    isBackground: IsMusic;
  },
): Map<TimelineElement, TimelineElement> {
  const turns = new Map<TimelineElement, TimelineElement>();
  const found = new Map(edited.flatMap(({ elements }) => elements.map(sound => [sound.id, sound])));
  const takesBefore = groupTakes([...before.values()]);
  /** What the hand has moved stands alone, while a piece that it has only cut off still belongs to the rest. */
  function findWhole(sound: TimelineElement): TimelineElement | undefined {
    const isPart = (other: TimelineElement) =>
      (other.id === sound.id && other.startTime === sound.startTime) ||
      (isInStep(sound, other) && overlap(sound, other) > 0);
    return wholes.get(takesBefore.get(takeOf(sound))?.find(isPart)?.id ?? '');
  }
  const wholesNow = new Map([...found].map(([id, sound]) => [id, findWhole(sound)]));
  const wholeNow = (sound: TimelineElement) => wholesNow.get(sound.id) ?? sound;
  const takesNow = groupTakes(main);
  /** A piece that the edit has cut off is held like the rest. What the hand has moved keeps its hold if its shot was moved along. */
  function holdOf({ id }: TimelineElement): Hold | undefined {
    const [sound, whole] = [found.get(id), wholesNow.get(id)];
    if (sound && whole) return holds.get(id) ?? holdOfPiece(holds.get(whole.id), sound, whole);
    const hold = holds.get(id) ?? sound?.hold;
    return sound && hold?.take && isSamePlace(sound, placeOf(sound, hold, takesNow)) ? hold : undefined;
  }

  const isByEdit = ({ id, startTime }: TimelineElement) => before.get(id)?.startTime !== startTime;
  /** One that is played more slowly pushes those behind it, on whatever track. One that is drawn out lies as the hand wants it. */
  const isSlower = (sound: TimelineElement) => {
    const earlier = before.get(sound.id);
    return earlier !== undefined && sound.duration > earlier.duration && rateOf(sound) < rateOf(earlier);
  };
  // What an edit itself moves or makes together with shots comes along with these, too.
  const isMoved =
    [...found.values()].some(isSlower) ||
    sounds.some(({ id, startTime }) => startTime !== found.get(id)?.startTime) ||
    (sounds.some(isByEdit) && main.some(isByEdit));
  const parts = groupBy([...found.values()], ({ id }) => wholesNow.get(id));
  const endsEarlier = (whole: TimelineElement) =>
    !parts.get(whole)?.some(part => elementEnd(part) >= elementEnd(whole));
  if (!isMoved && ![...wholes.values()].some(endsEarlier)) return turns;
  /** Where no shot has moved any, only those that wait find room. The others stay where the hand has put them. */
  const isArranged = (sound: TimelineElement) => isMoved || Boolean(holdOf(sound)?.late);

  /** A short recording with a caption is no effect. */
  const captioned = new Set([...holds.values()].map(hold => hold?.isHeard && hold.take));
  function isSpoken(sound: TimelineElement): boolean {
    const whole = wholeNow(sound);
    return (
      whole.type === 'audio' &&
      (elementSourceSpan(whole) >= SHORTEST_SPEECH || captioned.has(takeOf(sound))) &&
      !isBackground(whole) &&
      !shots.some(film => film.type === 'video' && isInSync(sound, film))
    );
  }
  const isOfChapter = (sound: TimelineElement) => chapterSongs.has(wholeNow(sound));
  /**
   * Songs of copied films and of chapters wait, too: the shots before them may have become shorter than their own song. What may be the
   * noise of a single shot stays with that.
   */
  const isMusic = (sound: TimelineElement) => {
    const whole = wholesNow.get(sound.id);
    return (
      isOfChapter(sound) ||
      (whole !== undefined &&
        whole.duration >= SHORTEST_SONG &&
        isBackground(whole) &&
        !isNoise(whole, holdOf(sound)))
    );
  };
  const takesTurns = (sound: TimelineElement) => isSpoken(sound) || isMusic(sound);
  // The edit itself has pushed those on its own track: they wait, too.
  for (const { elements } of edited) {
    if (!elements.some(isSlower)) continue;
    for (const { id, startTime } of elements.filter(isSpoken)) {
      const [hold, by] = [holds.get(id), startTime - (before.get(id)?.startTime ?? startTime)];
      if (hold && by > 0) holds.set(id, { ...hold, late: (hold.late ?? 0) + by });
    }
  }

  const muted = new Set(edited.flatMap(track => (track.muted ? track.elements.map(({ id }) => id) : [])));
  /** When a sound, or the one from which it was cut off, was heard before the edit. */
  function findStart({ id, trimStart, ...sound }: TimelineElement): MediaTime | undefined {
    const isIn = (other: TimelineElement) => other.trimStart <= trimStart && trimStart < lastMoment(other);
    const whole = takesBefore.get(sound.take)?.find(isIn);
    return before.get(id)?.startTime ?? (whole && Math.round(timeOf(whole, trimStart)));
  }
  function joinPieces(sounds: readonly TimelineElement[]): Speech[] {
    const speeches = groupBy(sortElements(sounds), sound => wholeNow(sound).id);
    return [...speeches.values()].flatMap(pieces => {
      const [first, last] = [pieces[0], pieces.at(-1)];
      if (!first || !last) return [];
      const { startTime } = first;
      const duration = elementEnd(last) - startTime;
      const wasAt = isMoved ? findStart(first) : (found.get(first.id) ?? first).startTime;
      const grown = isSlower(last) ? last.duration - (before.get(last.id)?.duration ?? 0) : 0;
      const was = wasAt === undefined ? undefined : { startTime: wasAt, duration: duration - grown };
      const isMuted = pieces.every(piece => muted.has(piece.id) || isElementMuted(piece));
      return { startTime, duration, first, pieces, was, isMuted };
    });
  }

  const takes = groupTakes(shots, gaps);
  /** What reaches behind its shot, where that was cut short, still comes before the next shot's, and a film's songs before the next film's. */
  function turnOf(speech: Speech): MediaTime {
    const firstSong = firstSongs.get(wholeNow(speech.first).id);
    const { first } =
      (firstSong && speeches.find(other => wholeNow(other.first).id === firstSong.id)) ?? speech;
    const hold = holdOf(first);
    const isOnShot = hold && isSamePlace(first, placeOf(first, { ...hold, late: 0 }, takes));
    return ((isOnShot && carrierOf(hold, takes)) || first).startTime;
  }

  const atHome = new Map(sounds.filter(takesTurns).map(sound => [withoutWait(sound, holdOf(sound)), sound]));
  const speeches = joinPieces([...atHome.keys()]);
  const isOfShots = ({ first }: Speech) => first.filmCopy !== undefined || isOfChapter(first);
  // What others are heard over is the music of the whole film.
  const held = speeches
    .filter(speech => !isMusic(speech.first) || isOfShots(speech))
    .map(({ first }) => ({ ...first, hold: holdOf(first) }));
  const leftOver = new Set(findLeftOver(shots, held, isBackground, gaps).map(({ id }) => id));
  const isLeftOver = ({ first }: Speech) => leftOver.has(first.id);
  const shotsOnMain = byId(main);
  const shotStarts = sortElements(shots.filter(({ id }) => shotsOnMain.has(id))).flatMap(
    ({ id }) => before.get(id)?.startTime ?? [],
  );
  const isRearranged =
    [...found.values()].some(sound => before.has(sound.id) && isByEdit(sound)) ||
    shotStarts.some((start, index) => start <= (shotStarts[index - 1] ?? -1));
  /** What is spoken stays in its order until a hand changes that, or the shots': also behind the film's end, where no shot holds it. */
  const keepsOrder = ({ first, was }: Speech) => !isRearranged && was !== undefined && !isMusic(first);
  const startBefore = (speech: Speech) => (speech.was ?? speech).startTime;
  const order = new Map(speeches.map(speech => [speech, turnOf(speech)]));
  // None has its turn before what was heard earlier. Copies come in between, where their shots are.
  let latest = 0;
  for (const speech of speeches.filter(keepsOrder).sort((a, b) => startBefore(a) - startBefore(b))) {
    latest = Math.max(latest, order.get(speech) ?? 0);
    order.set(speech, latest);
  }
  const orderOf = (speech: Speech) => order.get(speech) ?? 0;
  speeches.sort(
    (a, b) =>
      Number(isLeftOver(a)) - Number(isLeftOver(b)) ||
      orderOf(a) - orderOf(b) ||
      startBefore(a) - startBefore(b),
  );
  const locked = joinPieces(edited.flatMap(track => (track.locked ? track.elements.filter(takesTurns) : [])));
  const all = [...locked, ...speeches];
  const songs = new Set(all.filter(({ first }) => isMusic(first)));
  const voices = all.filter(speech => !songs.has(speech));
  const under = new Set(voices.filter(speech => isUnder(speech, voices)));
  /** A song may begin while the one before it fades out. */
  const fadeOf = (speech: Speech) => {
    const last = speech.pieces.at(-1);
    return songs.has(speech) && last?.type === 'audio' ? (last.fadeOut ?? 0) : 0;
  };
  const heard = [...locked, ...speeches.filter(({ first }) => !isArranged(first))];
  heard.sort((a, b) => elementEnd(a) - elementEnd(b));
  for (const speech of speeches.filter(({ first }) => isArranged(first))) {
    const { startTime: home } = speech;
    if (isLeftOver(speech)) speech.startTime = Math.max(home, endOf(shots));
    for (const other of heard) {
      // Who has laid one over the other wants to hear them so, until they are parted, or change places.
      const isInOrder = isEarlier(speech, other) === isEarlier(speech.was ?? speech, other.was ?? other);
      // Also where there is room before the other one.
      const isTooEarly = !isInOrder && keepsOrder(speech) && keepsOrder(other) && isEarlier(speech, other);
      const most = Math.max(isInOrder || isTooEarly ? overlapBefore(speech, other) : 0, fadeOf(other));
      const isAlike =
        speech.isMuted === other.isMuted &&
        under.has(speech) === under.has(other) &&
        songs.has(speech) === songs.has(other) &&
        (!songs.has(speech) || isOfShots(speech) || isOfShots(other));
      if (isAlike && (isTooEarly || overlap(speech, other) > most))
        speech.startTime = elementEnd(other) - most;
    }
    const late = speech.startTime - home;
    for (const piece of speech.pieces) {
      const earlier = holdOf(piece);
      // What lies on no shot has another time once shots before it are deleted.
      const hold = earlier?.take ? earlier : { ...earlier, ...holdOnFilm(piece) };
      if (late || earlier?.late) holds.set(piece.id, { ...hold, late });
      const sound = atHome.get(piece) ?? piece;
      turns.set(sound, startAt(sound, piece.startTime + late));
    }
    heard.push(speech);
    heard.sort((a, b) => elementEnd(a) - elementEnd(b));
  }
  return turns;
}
