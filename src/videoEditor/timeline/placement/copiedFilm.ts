import { isSpokenCaption } from '../../model/captions';
import { sortElements, type TimelineElement } from '../../model/elements';
import { listElements, mapTrackElements, mapTracks, type SceneTracks } from '../../model/tracks';
import { groupTakes, isRightBehind, isSamePlace, overlap, placeOf, takeOf } from './holds';
import { isOverCuts } from './overCuts';
import { findsMusic, type IsMusic } from './speakers';
import { CARELESSNESS, findsSongs, findWholeSounds } from './wholeSounds';

const findsSpeeches = (isMusic: IsMusic) => {
  const isSong = findsSongs(isMusic);
  return (element: TimelineElement): boolean => element.type === 'audio' && !isSong(element);
};

/**
 * What is left of deleted shots, and would be heard over others that have their own: the speeches of a film before a copied one that
 * speaks itself, and each song in whose place another one begins now.
 */
export function findLeftOver(
  shots: readonly TimelineElement[],
  sounds: readonly TimelineElement[],
  isMusic: IsMusic,
  gaps: readonly TimelineElement[] = [],
): TimelineElement[] {
  const speeches = sounds.filter(findsSpeeches(isMusic));
  const songs = sounds.filter(findsSongs(isMusic));
  const takes = groupTakes(shots);
  /** The films that are heard with their own shots: of a deleted one, a logo before it may be left. */
  const speaking = new Set(
    speeches.filter(({ hold }) => takes.has(hold?.take)).map(({ filmCopy }) => filmCopy),
  );
  const songTakes = new Set(songs.map(({ hold }) => hold?.take));
  const [lost, lostWithSong] = [new Set<string | undefined>(), new Set<string | undefined>()];
  for (const gap of gaps) {
    const next = shots.find(({ startTime }) => startTime === gap.startTime);
    if (next?.filmCopy && speaking.has(next.filmCopy) && !speaking.has(gap.filmCopy)) lost.add(takeOf(gap));
    // Behind a slip, the rest of its own shot comes.
    if (next && takeOf(next) !== takeOf(gap) && songTakes.has(takeOf(next))) lostWithSong.add(takeOf(gap));
  }
  return [
    ...speeches.filter(({ filmCopy, hold }) => lost.has(hold?.take) && !speaking.has(filmCopy)),
    ...songs.filter(({ hold }) => lostWithSong.has(hold?.take)),
  ];
}

/**
 * What a hand puts into a copied film belongs to that: a shot in the place of one of its own, before one, or at the end, and a sound
 * that is heard over no others. A song that is laid behind another one in the midst of a film plays on after that.
 */
export function joinCopiedFilm(
  tracks: SceneTracks,
  {
    before,
    edited,
    heirs,
  }: { before: SceneTracks; edited: SceneTracks; heirs: ReadonlyMap<string, TimelineElement> },
): SceneTracks {
  const shotsBefore = [...before.main.elements, ...(before.main.gaps ?? [])];
  if (!shotsBefore.some(({ filmCopy }) => filmCopy)) return tracks;
  const startsBefore = new Map(listElements(before).map(({ element }) => [element.id, element.startTime]));
  const shots = sortElements(tracks.main.elements);
  // What is pasted is of its own.
  const isNew = ({ id, take, filmCopy }: TimelineElement) => !take && !filmCopy && !startsBefore.has(id);
  const known = shots.filter(shot => !isNew(shot));
  const findOld = (shot: TimelineElement) =>
    shotsBefore.find(({ id }) => heirs.get(id)?.id === shot.id) ??
    known.find(({ startTime }) => startTime > shot.startTime) ??
    known.at(-1);
  const films = new Map(shots.map(shot => [shot.id, (isNew(shot) ? findOld(shot) : shot)?.filmCopy]));
  const isPut = ({ id, startTime }: TimelineElement) => startsBefore.get(id) !== startTime;
  const sounds = edited.audio.flatMap(({ elements }) => elements.filter(isPut));
  const laid = new Set(sounds.map(({ id }) => id));
  const isSong = findsSongs(findsMusic(tracks));
  const songs = tracks.audio.flatMap(({ elements }) => elements.filter(isSong));
  function findFilm(element: TimelineElement): string | undefined {
    if (films.has(element.id)) return films.get(element.id);
    const under = laid.has(element.id) ? shots.filter(shot => overlap(shot, element) > CARELESSNESS) : [];
    const filmsUnder = new Set(under.map(({ id }) => films.get(id)));
    if (filmsUnder.size !== 1) return element.filmCopy;
    const [film] = filmsUnder;
    const last = isSong(element) && songs.find(song => isRightBehind(element, song));
    const isAmid = shots.some(
      shot => films.get(shot.id) === film && shot.startTime < element.startTime - CARELESSNESS,
    );
    return last && isAmid ? last.filmCopy : film;
  }
  function join(element: TimelineElement): TimelineElement {
    const filmCopy = findFilm(element);
    return filmCopy === element.filmCopy ? element : { ...element, filmCopy };
  }
  return mapTracks(tracks, track => mapTrackElements(track, join));
}

/**
 * A copied film that stands at the beginning, without the music or speeches of another one, is no copy from then on: what lies on
 * several of its shots may belong to all of it, and nothing is awaited in the place of the film that was before it.
 */
export function freeCopiedFilm(tracks: SceneTracks): SceneTracks {
  const elements = listElements(tracks).map(({ element }) => element);
  const film = elements.find(({ startTime, filmCopy }) => startTime === 0 && filmCopy)?.filmCopy;
  const isOfOther = ({ type, filmCopy, hold }: TimelineElement) =>
    type === 'audio' && filmCopy !== film && isOverCuts(hold);
  if (film === undefined || elements.some(isOfOther)) return tracks;
  const isMusic = findsMusic(tracks);
  if (findLeftOver(tracks.main.elements, elements, isMusic, tracks.main.gaps).length > 0) return tracks;

  const held = new Set(elements.map(({ hold }) => hold?.take));
  const gaps = tracks.main.gaps?.filter(gap => gap.startTime > 0 || held.has(takeOf(gap)));
  const wholes = findWholeSounds(tracks);
  const isSpeech = findsSpeeches(isMusic);
  const tellsWords = (element: TimelineElement) =>
    isSpeech(wholes.get(element.id) ?? element) || isSpokenCaption(element);
  function free(element: TimelineElement): TimelineElement {
    if (element.filmCopy !== film) return element;
    const isAsked = !tellsWords(element) && isOverCuts(element.hold);
    return { ...element, filmCopy: undefined, hold: isAsked ? undefined : element.hold };
  }
  return mapTracks({ ...tracks, main: { ...tracks.main, gaps } }, track => mapTrackElements(track, free));
}

/**
 * Where a copied film comes to the place of a deleted one, what lay on both lies on each other, and nothing tells it apart. It may wait
 * for new shots before the copy. But once a hand deletes a shot of this, or something on one, all that is left there belongs to the copy.
 * Answers the tracks before and after the edit with what holds it now.
 */
export function inheritHolds(before: SceneTracks, after: SceneTracks): [SceneTracks, SceneTracks] {
  const { elements, gaps = [] } = before.main;
  const ids = new Set(listElements(after).map(({ element }) => element.id));
  const deleted = listElements(before).flatMap(({ element }) => (ids.has(element.id) ? [] : element));
  if (gaps.length === 0 || deleted.length === 0) return [before, after];
  const [shots, places] = [groupTakes(elements), groupTakes(gaps)];
  const mediumOf = (shot?: TimelineElement) => (shot && 'mediaId' in shot ? shot.mediaId : undefined);
  const heirs = new Map<TimelineElement, TimelineElement>();
  for (const { element } of listElements(before)) {
    const { hold } = element;
    const medium = shots.has(hold?.take) ? undefined : mediumOf(places.get(hold?.take)?.[0]);
    // A speech that waits for another one lies behind the film.
    if (!hold || hold.late || !medium) continue;
    const holds = elements
      .filter(shot => mediumOf(shot) === medium)
      .map(shot => ({ ...hold, take: takeOf(shot) }));
    const found = holds.find(each => isSamePlace(element, placeOf(element, each, shots)));
    if (found) heirs.set(element, { ...element, hold: found });
  }
  const touched = new Set(deleted.flatMap(element => [takeOf(element), element.hold?.take]));
  if (![...heirs.values()].some(({ hold }) => touched.has(hold?.take))) return [before, after];
  const inherit = (tracks: SceneTracks) =>
    mapTracks(tracks, track => mapTrackElements(track, element => heirs.get(element) ?? element));
  return [inherit(before), inherit(after)];
}
