import { elementEnd, type Hold, sortElements, type TimelineElement } from '../../model/elements';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { SceneTracks, TimelineTrack } from '../../model/tracks';
import {
  endOf,
  findFirstUnder,
  holdOn,
  isRightBehind,
  isSamePlace,
  listRuns,
  overlap,
  SLIVER,
  takeOf,
} from './holds';
import {
  beginsWithShot,
  CARELESSNESS,
  goesOver,
  isMusic,
  isSong,
  LONGEST_TRANSITION,
  listSongs,
} from './wholeSounds';

/** On a single shot, only a longer one is surely none. */
const LONGEST_EFFECT = 30 * TICKS_PER_SECOND;

/** Whether an element lies on several shots, and not on one for most of its length. */
export const isOverCuts = (hold: Hold | undefined) =>
  hold !== undefined && (hold.take === undefined || hold.laid !== undefined || hold.tail * 2 >= hold.length);

/** Whether a sound may be that of a single shot, as rain is. */
export const isNoise = ({ duration }: TimelineElement, hold: Hold | undefined) =>
  hold !== undefined && !isOverCuts(hold) && duration < LONGEST_EFFECT;

/**
 * The songs of a film in which each chapter has its own: one follows on another, and they begin as near to a shot as a hand lays them.
 * Up to half of them may have been laid more carelessly.
 */
export function findChapterSongs(
  { elements }: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
): ReadonlySet<TimelineElement> {
  const songs = listSongs(sounds, holds, elements);
  const [, ...others] = songs;
  const beginsNear = (most?: MediaTime) => (song: TimelineElement, at: number) => {
    // Of all songs, the one before it.
    const last = songs[at];
    const hold = holds.get(song.id);
    if (!last) return false;
    const together = overlap(last, song);
    if (together > LONGEST_TRANSITION) return false;
    // Behind a whole recording, or well over its end, the next one of a playlist is only near to a cut by chance. One that is heard for
    // less than a second of the next has come a little over the end of its own chapter.
    const playsOn = !last.trimEnd && !hold?.late && (Math.abs(together) < SLIVER || together > CARELESSNESS);
    if (beginsWithShot(song, hold, elements, playsOn ? SLIVER : most)) return true;
    // The one before ends where the chapter begins: of a playlist, only a single one does by chance.
    const end = { ...song, startTime: elementEnd(last) };
    const isOverEnd = together > 0 && (!playsOn || others.length > 1);
    if (isOverEnd && beginsWithShot(end, undefined, elements, SLIVER)) return true;
    // Once an edit has parted the two, its own hold still tells it.
    const lead = hold === song.hold ? hold?.laid?.lead : undefined;
    return !playsOn && lead !== undefined && lead <= 0 && lead > -LONGEST_TRANSITION;
  };
  const areOfChapters =
    others.length > 0 &&
    others.every(beginsNear(CARELESSNESS)) &&
    others.filter(beginsNear()).length * 2 >= others.length &&
    songs.some(song => !isNoise(song, holds.get(song.id)));
  return new Set(areOfChapters ? songs : []);
}

/** By the ids of songs into which others go over, the first of those. Together they have no pause, and never play at once. */
export function findFirstSongs(
  main: TimelineTrack,
  sounds: Iterable<TimelineElement>,
  holds: ReadonlyMap<string, Hold | undefined>,
): Map<string, TimelineElement> {
  const shots = listRuns(main.elements);
  const all = listSongs(sounds, holds, main.elements);
  /** What begins where another song ends was laid behind that. */
  const goesOn = (song: TimelineElement) => all.some(other => isRightBehind(song, other));
  // On a single shot, what is as long as that is its sound.
  const songs = all.filter(
    song =>
      isOverCuts(holds.get(song.id)) ||
      ((song.duration >= LONGEST_EFFECT || goesOn(song)) && !shots.some(shot => isSamePlace(song, shot))),
  );
  const firsts = new Map<string, TimelineElement>();
  for (const song of songs) {
    const { id, startTime } = song;
    // What begins with its only shot goes with that.
    if (!isOverCuts(holds.get(id)) && shots.some(shot => shot.startTime === startTime)) continue;
    const earlier = songs.find(other => goesOver(other, song));
    if (earlier) firsts.set(id, firsts.get(earlier.id) ?? earlier);
  }
  return firsts;
}

/** Less of a shot, or of what lies on it, was only touched. */
const SHARE = 0.4;
const WHOLE = 0.9;
/** The part of a film over which lies what belongs to all of it. */
export const MOST = 2 / 3;

/**
 * Whether an edit pastes shots together with a song of their own. Then each of the others is that of its own shots, too. One on a single
 * shot may be its noise, and what lies under most of the film belongs to all of it.
 */
export function pastesSong(
  before: ReadonlyMap<string, TimelineElement>,
  { main, audio }: Pick<SceneTracks, 'main' | 'audio'>,
): boolean {
  const songs = [...before.values()].filter(isSong);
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

/**
 * Where music goes when the shots under one song are moved past those of another: each song with its own. Nowhere when one would be
 * parted from some of its shots, as music under the whole film is.
 */
export function followExchanged(
  before: TimelineTrack,
  after: TimelineTrack,
  sounds: Iterable<TimelineElement>,
): Map<string, MediaTime> {
  const [shotsBefore, shots] = [sortElements(before.elements), sortElements(after.elements)];
  const places = new Map(shots.map(({ id }, at) => [id, at]));
  const songs = sortElements([...sounds].filter(isMusic)).flatMap(song => {
    // What is only heard for the time of a fade is another one's.
    const own = shotsBefore.filter(
      shot => overlap(shot, song) > Math.min(shot.duration * MOST, LONGEST_TRANSITION),
    );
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

/** The shots in their order, and the places that deleted ones have left before others. */
const listPlaces = ({ elements, gaps = [] }: TimelineTrack) =>
  [...gaps, ...elements].sort((a, b) => a.startTime - b.startTime);

/** Tells which shots are well under an element. What tells of most of a film tells of all shots under which it is heard for long. */
function findsUnder(shots: readonly TimelineElement[]) {
  const filmEnd = endOf(shots);
  return (shot: TimelineElement, element: TimelineElement) => {
    const share = SHARE * Math.min(shot.duration, element.duration);
    return (
      overlap(shot, element) > (element.duration > filmEnd * MOST ? Math.min(share, CARELESSNESS) : share)
    );
  };
}

/** What was copied with a film belongs to that, also where it begins a little before it. */
function withoutFilmBefore(shots: readonly TimelineElement[], { filmCopy }: TimelineElement) {
  const first = filmCopy ? shots.findIndex(shot => shot.filmCopy === filmCopy) : 0;
  return shots.slice(Math.max(0, first));
}

/** Tells the shots on which an element lies, when one of them is wholly under it and isn't its only one. */
export function findsLaid(shots: readonly TimelineElement[]) {
  const isUnder = findsUnder(shots);
  return (element: TimelineElement): Hold['laid'] => {
    const all = shots.filter(shot => isUnder(shot, element)).sort((a, b) => a.startTime - b.startTime);
    const under = withoutFilmBefore(all, element);
    const [first] = under;
    return first && under.some(shot => shot !== first && overlap(shot, element) > shot.duration * WHOLE)
      ? { shots: under.map(({ id }) => id), lead: element.startTime - first.startTime }
      : undefined;
  };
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

/**
 * What lies on several shots goes with them as long as they stand together, in whatever order. Its hold remembers them when they are
 * parted: whoever wants them elsewhere often drags them one by one.
 */
export function followOverCuts(before: TimelineTrack, after: TimelineTrack) {
  const [shotsBefore, shots] = [listPlaces(before), listPlaces(after)];
  const known = new Set(shotsBefore.map(({ id }) => id));
  const isNew = ({ id }: TimelineElement) => !known.has(id);
  const [wasUnder, isUnder] = [findsUnder(before.elements), findsUnder(after.elements)];
  const filmEnd = endOf(after.elements);
  const runs = listRuns(after.elements);
  const gaps = new Set(after.gaps);
  /** Whether no other shot has come to the place of a deleted one. */
  const isOpen = (gap: TimelineElement) =>
    !after.elements.some(shot => isNew(shot) && shot.startTime === gap.startTime);

  /** Where an element comes to be with its shots, and those with new ones between them. Nowhere when others have come there. */
  function follow(element: TimelineElement, own: readonly TimelineElement[], lead: MediaTime) {
    const [ids, takes] = [new Set(own.map(({ id }) => id)), new Set(own.map(takeOf))];
    const isOwn = (shot: TimelineElement) => ids.has(shot.id) || (isNew(shot) && takes.has(takeOf(shot)));
    const all = shots.slice(shots.findIndex(isOwn), shots.findLastIndex(isOwn) + 1);
    const [[first], [firstNow]] = [own, all];
    if (!first || !firstNow || !all.every(shot => isOwn(shot) || isNew(shot) || gaps.has(shot)))
      return undefined;
    // Without the magnet, one that is trimmed begins elsewhere, and what was on it still plays at its time. So does what lay on shots
    // that are all deleted with others, as long as their place tells the distances.
    const isTrimmed =
      (!gaps.has(firstNow) || all.every(shot => gaps.has(shot))) &&
      takeOf(firstNow) === takeOf(first) &&
      firstNow.duration !== first.duration &&
      Math.abs(first.startTime + lead - element.startTime) <= 2;
    const startTime = isTrimmed ? element.startTime : Math.max(0, firstNow.startTime + lead);
    return { placed: { ...element, startTime }, all };
  }

  /**
   * Of shots that are parted, it goes with the one on which it begins. Only what tells of more than two stays, where it would last
   * longer than the film.
   */
  function followFirst(element: TimelineElement, [first]: TimelineElement[], own: TimelineElement[]) {
    const firstNow = first && own.includes(first) && shots.find(({ id }) => id === first.id);
    const startTime = firstNow ? element.startTime + firstNow.startTime - first.startTime : element.startTime;
    const hasRoom = own.length < 3 || startTime + element.duration < filmEnd + CARELESSNESS;
    return { placed: hasRoom ? { ...element, startTime: Math.max(0, startTime) } : element };
  }

  /** Where an element is now, and what it lies on there. */
  return (element: TimelineElement, hold: Hold): { startTime: MediaTime; hold: Hold } => {
    const allUnder = shotsBefore.filter(shot =>
      before.gaps?.includes(shot) ? takeOf(shot) === hold.take : wasUnder(shot, element),
    );
    const under = withoutFilmBefore(allUnder, element);
    const leadUnder = element.startTime - (under[0]?.startTime ?? 0);
    const laid = shotsBefore.filter(({ id }) => hold.laid?.shots.includes(id));
    const isKnown = hold.laid && laid.length === hold.laid.shots.length;
    const [own, lead] = isKnown ? [laid, hold.laid?.lead ?? 0] : [under, leadUnder];

    const found = follow(element, own, lead);
    const { placed } = found ?? follow(element, under, leadUnder) ?? followFirst(element, under, own);
    // What it begins over, before its own shots, isn't one of these. While they are parted, a deleted one without a successor is
    // forgotten: its place goes, too.
    const lying = found
      ? withoutFilmBefore(
          shots
            .slice(shots.findIndex(shot => found.all.includes(shot)))
            .filter(shot =>
              gaps.has(shot)
                ? isOpen(shot) && found.all.includes(shot)
                : isUnder(shot, placed) || (found.all.includes(shot) && overlap(shot, placed) > SLIVER),
            ),
          element,
        )
      : own.filter(shot => !before.gaps?.includes(shot) || !isOpen(shot));
    const first = found ? lying[0] : findFirstUnder(after.elements, placed);
    const run = runs.find(({ clips }) => clips.some(clip => clip === first));
    const holdNow = first && holdOn(placed, run ?? { ...first, clips: [first] });
    if (!holdNow) return { startTime: placed.startTime, hold };
    const newLead = found ? placed.startTime - first.startTime : lead;
    return {
      startTime: placed.startTime,
      hold: { ...holdNow, late: hold.late, laid: { shots: lying.map(({ id }) => id), lead: newLead } },
    };
  };
}
