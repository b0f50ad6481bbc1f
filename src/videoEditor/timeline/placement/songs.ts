import {
  type AudioElement,
  elementEnd,
  type Hold,
  sortElements,
  type TimelineElement,
} from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { SceneTracks, TimelineTrack } from '../../model/tracks';
import {
  endOf,
  holdOn,
  isRightBehind,
  isSamePlace,
  listRuns,
  overlap,
  type Place,
  SLIVER,
  takeOf,
  withoutWait,
} from './holds';
import { findsLaid, isNoise, isOverCuts, LONGEST_EFFECT, MOST, WHOLE } from './overCuts';
import { findsMusic, type IsMusic } from './speakers';
import {
  beginsWithShot,
  CARELESSNESS,
  findsSongs,
  goesOver,
  isCutWithFilm,
  LONGEST_TRANSITION,
  SHORTEST_SONG,
} from './wholeSounds';

/** Whether two sounds are faded over into one another. Nobody does that with words: they would be lost. */
const fadesOver = (last: AudioElement, next: AudioElement) =>
  Math.min(last.fadeOut ?? 0, next.fadeIn ?? 0, overlap(last, next)) > CARELESSNESS && goesOver(last, next);
const isFadedOver = (sound: AudioElement, sounds: readonly AudioElement[]) =>
  sounds.some(other => fadesOver(sound, other) || fadesOver(other, sound));

const isUnderAll = (song: Place, shots: readonly Place[]) => song.duration > endOf(shots) * WHOLE;
/** What is heard together with a song under the whole film, and not only while that fades out, is no next one, but a noise. */
const isBeside = (sound: Place, song: AudioElement, shots: readonly Place[]) =>
  isUnderAll(song, shots) && overlap(sound, song) > Math.max(song.fadeOut ?? 0, SLIVER);

/**
 * All songs in their order, also those that sound like speech, but are faded over into others. A speech that begins with its own shot,
 * as a toast does, is none.
 */
function listSongs(
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
  isMusic: IsMusic,
  shots: readonly Place[],
): AudioElement[] {
  const all = sortElements([...sounds]).filter(sound => sound.type === 'audio');
  const isOfShot = (sound: AudioElement) =>
    sound.startTime > 0 && beginsWithShot(sound, holds.get(sound.id), shots);
  return all.filter(
    sound =>
      (sound.duration >= SHORTEST_SONG || isCutWithFilm(sound)) &&
      (isMusic(sound) || (!isOfShot(sound) && isFadedOver(sound, all))),
  );
}

/**
 * The songs of a film in which each chapter has its own: one follows on another, and they begin as near to a shot as a hand lays them.
 * Up to half of them may have been laid more carelessly.
 */
export function findChapterSongs(
  { elements }: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
  isMusic: IsMusic,
): ReadonlySet<TimelineElement> {
  // A chapter begins with another shot, and not where one was cut.
  const shots = listRuns(elements);
  const songs = listSongs(sounds, holds, isMusic, shots);
  const [, ...others] = songs;
  const areEnough = (some: readonly TimelineElement[]) => some.length * 2 >= others.length;
  const areExact = areEnough(others.filter(song => beginsWithShot(song, holds.get(song.id), shots, SLIVER)));
  const beginsNear = (most?: MediaTime) => (song: TimelineElement, at: number) => {
    // Of all songs, the one before it.
    const last = songs[at];
    const hold = holds.get(song.id);
    if (!last) return false;
    const together = overlap(last, song);
    if (together > LONGEST_TRANSITION || isBeside(song, last, shots)) return false;
    // Behind a whole recording, or well over its end, the next one of a playlist is only near to a cut by chance. One that is heard for
    // less than a second of the next has come a little over the end of its own chapter.
    const playsOn = !last.trimEnd && !hold?.late && (Math.abs(together) < SLIVER || together > CARELESSNESS);
    if (beginsWithShot(song, hold, shots, playsOn ? SLIVER : most)) return true;
    // It begins beside a cut, or the one before ends at one: of a playlist, only a single one does by chance. Where enough others begin
    // just with a shot, it may be further beside.
    const end = { ...song, startTime: elementEnd(last) };
    const isLaidOver = together > SLIVER && (!playsOn || others.length > 1);
    const isAtChapter =
      beginsWithShot(song, hold, shots, areExact ? most : undefined) ||
      beginsWithShot(end, undefined, shots, SLIVER);
    if (isLaidOver && isAtChapter) return true;
    // Once an edit has parted the two, its own hold still tells it.
    const lead = hold === song.hold ? hold?.laid?.lead : undefined;
    return !playsOn && lead !== undefined && lead <= 0 && lead > -LONGEST_TRANSITION;
  };
  const areOfChapters =
    others.length > 0 &&
    others.every(beginsNear(CARELESSNESS)) &&
    areEnough(others.filter(beginsNear())) &&
    songs.some(song => !isNoise(song, holds.get(song.id)));
  return new Set(areOfChapters ? songs : []);
}

/** The shots that an edit deletes with all of a song's film. A logo before it may be left: a short rest on which nothing lies. */
function listDeletedFilm(
  song: TimelineElement,
  { elements }: TimelineTrack,
  after: TimelineTrack,
  holds: ReadonlyMap<string, Hold | undefined>,
): TimelineElement[] {
  const left = new Set(after.elements.map(({ id }) => id));
  const held = new Set([...holds.values()].map(hold => hold?.take));
  const film = elements.filter(({ filmCopy }) => filmCopy === song.filmCopy);
  const rest = film.filter(({ id }) => left.has(id));
  const length = rest.reduce((sum, { duration }) => sum + duration, 0);
  const isDeleted = length * 3 < song.duration && !rest.some(shot => held.has(takeOf(shot)));
  return isDeleted ? film.filter(({ id }) => !left.has(id)) : [];
}

/**
 * The song of the first chapter goes with its shots, too, and not with the film's beginning. That of a copied film does until its shots
 * are deleted, and so does a jingle before a song under most of the film.
 */
export function holdFirstChapter(
  main: TimelineTrack,
  after: TimelineTrack,
  songs: ReadonlySet<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
): [id: string, hold: Hold][] {
  const longest = endOf(main.elements) * MOST;
  if ([...songs].some(({ duration }) => duration > longest)) return [];
  const isCopied = [...songs].some(({ filmCopy }) => filmCopy);
  return [...songs].flatMap(song => {
    if (holds.get(song.id)?.take) return [];
    const shots = isCopied ? listDeletedFilm(song, main, after, holds) : main.elements;
    const run = listRuns(shots).find(shot => overlap(shot, song) > SLIVER);
    const hold = run && holdOn(song, run);
    if (!hold) return [];
    // On a single shot, too, it isn't the noise of that.
    const alone = { shots: run.clips.map(({ id }) => id), lead: -hold.lead };
    return [[song.id, { ...hold, laid: findsLaid(shots)(song) ?? alone }]];
  });
}

/** By the ids of songs into which others go over, the first of those. Together they have no pause, and never play at once. */
export function findFirstSongs(
  main: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
  isMusic: IsMusic,
): Map<string, TimelineElement> {
  const shots = listRuns(main.elements);
  const all = listSongs(sounds, holds, isMusic, main.elements);
  // Where each shot has its own noise, these are faded over, too, and are no songs.
  if (all.every(song => isNoise(song, holds.get(song.id)))) return new Map();
  /** What begins where another song ends, or is faded over into one, was laid together with that. */
  const isJoined = (song: AudioElement) =>
    isFadedOver(song, all) || all.some(other => isRightBehind(song, other) || isRightBehind(other, song));
  // On a single shot, what is as long as that is its sound.
  const songs = all.filter(
    song =>
      isOverCuts(holds.get(song.id)) ||
      ((song.duration >= LONGEST_EFFECT || isJoined(song)) && !shots.some(shot => isSamePlace(song, shot))),
  );
  const firsts = new Map<string, TimelineElement>();
  for (const song of songs) {
    const { id, startTime } = song;
    // What begins with its only shot goes with that.
    if (!isOverCuts(holds.get(id)) && shots.some(shot => shot.startTime === startTime)) continue;
    const earlier = songs.find(other => goesOver(other, song) && !isBeside(song, other, shots));
    if (earlier) firsts.set(id, firsts.get(earlier.id) ?? earlier);
  }
  return firsts;
}

/**
 * Whether an edit pastes shots together with a song of their own. Then each of the others is that of its own shots, too. One on a single
 * shot may be its noise, and what lies under most of the film belongs to all of it.
 */
export function pastesSong(
  before: ReadonlyMap<string, TimelineElement>,
  after: SceneTracks,
  isMusic: IsMusic,
): boolean {
  const { main, audio } = after;
  const songs = [...before.values()].filter(findsSongs(isMusic));
  const isSong = findsSongs(findsMusic(after));
  const filmEnd = endOf(main.elements);
  const isPasted = (sound: TimelineElement) =>
    !before.has(sound.id) &&
    songs.every(song => takeOf(song) !== takeOf(sound)) &&
    !main.elements.some(shot => overlap(shot, sound) > sound.duration * WHOLE);
  return (
    main.elements.some(({ id }) => !before.has(id)) &&
    songs.every(song => song.duration <= filmEnd * MOST) &&
    audio.some(({ elements }) => elements.some(sound => isSong(sound) && isPasted(sound)))
  );
}

/** All music in its order, with the shots that each has under it where it waits for no other. */
function listWithShots(
  { elements }: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
  isMusic: IsMusic,
) {
  const shots = sortElements(elements);
  const songs = sortElements([...sounds].filter(isMusic));
  const startOf = (song: TimelineElement) => withoutWait(song, holds.get(song.id)).startTime;
  return songs.map(song => {
    if (isUnderAll(song, shots)) return { song, own: shots };
    const startTime = startOf(song);
    // Where a chapter has become shorter than its song, the next ones still have their own.
    const next = songs.find(other => startOf(other) > startTime && elementEnd(other) > elementEnd(song));
    const duration = Math.min(song.duration, (next ? startOf(next) : Infinity) - startTime);
    // What is only heard for the time of a fade is another one's.
    const own = shots.filter(
      shot => overlap(shot, { startTime, duration }) > Math.min(shot.duration * MOST, LONGEST_TRANSITION),
    );
    return { song, own };
  });
}

/**
 * Whether several shots are moved together that are only a part of those under a song. Who moves chapters takes all of them: such songs
 * lie under the whole film. A single shot may go to another chapter.
 */
export const partsSong = (moved: readonly TimelineElement[], ...music: Parameters<typeof listWithShots>) => {
  const ids = new Set(moved.map(({ id }) => id));
  const isMoved = ({ id }: TimelineElement) => ids.has(id);
  return ids.size > 1 && listWithShots(...music).some(({ own }) => own.some(isMoved) && !own.every(isMoved));
};

/**
 * Where music goes when the shots under one song are moved past those of another: each song with its own. Nowhere when one would be
 * parted from some of its shots, as music under the whole film is.
 */
export function followExchanged(
  before: TimelineTrack,
  after: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
  isMusic: IsMusic,
): Map<string, MediaTime> {
  const shots = sortElements(after.elements);
  const places = new Map(shots.map(({ id }, at) => [id, at]));
  const songs = listWithShots(before, sounds, holds, isMusic).flatMap(({ song, own }) => {
    if (!own[0]) return [];
    // Those that are deleted have none.
    const ownPlaces = own.map(({ id }) => places.get(id) ?? NaN);
    const [first, last] = [Math.min(...ownPlaces), Math.max(...ownPlaces)];
    const by = (shots[first]?.startTime ?? 0) - own[0].startTime;
    const startTime = Math.max(0, song.startTime + by);
    return { id: song.id, startTime, first, last, isTogether: last - first < own.length };
  });
  const areExchanged =
    songs.every(({ isTogether }) => isTogether) &&
    songs.some(({ last }, at) => last < (songs[at - 1]?.first ?? 0));
  return new Map(areExchanged ? songs.map(({ id, startTime }) => [id, startTime]) : []);
}
