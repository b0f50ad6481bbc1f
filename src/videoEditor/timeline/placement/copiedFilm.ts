import { isSpokenCaption } from '../../model/captions';
import type { TimelineElement } from '../../model/elements';
import { listElements, mapTrackElements, mapTracks, type SceneTracks } from '../../model/tracks';
import { takeOf } from './holds';
import { isOverCuts } from './overCuts';
import { isSong } from './wholeSounds';

const isSpeech = (element: TimelineElement): boolean => element.type === 'audio' && !isSong(element);

/** Where a copied film that speaks itself has come to the place of the deleted one before it, what is left of that one's speeches. */
export function findLeftOver(
  shots: readonly TimelineElement[],
  sounds: readonly TimelineElement[],
  gaps: readonly TimelineElement[] = [],
): TimelineElement[] {
  const film = shots.find(({ startTime }) => startTime === 0)?.filmCopy;
  const speeches = sounds.filter(isSpeech);
  if (film === undefined || !speeches.some(({ filmCopy }) => filmCopy === film)) return [];
  const lost = new Set(gaps.flatMap(gap => (gap.startTime === 0 ? takeOf(gap) : [])));
  return speeches.filter(({ filmCopy, hold }) => filmCopy !== film && hold?.take && lost.has(hold.take));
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
  if (findLeftOver(tracks.main.elements, elements, tracks.main.gaps).length > 0) return tracks;

  const held = new Set(elements.map(({ hold }) => hold?.take));
  const gaps = tracks.main.gaps?.filter(gap => gap.startTime > 0 || held.has(takeOf(gap)));
  const tellsWords = (element: TimelineElement) => isSpeech(element) || isSpokenCaption(element);
  function free(element: TimelineElement): TimelineElement {
    if (element.filmCopy !== film) return element;
    const isAsked = !tellsWords(element) && isOverCuts(element.hold);
    return { ...element, filmCopy: undefined, hold: isAsked ? undefined : element.hold };
  }
  return mapTracks({ ...tracks, main: { ...tracks.main, gaps } }, track => mapTrackElements(track, free));
}
