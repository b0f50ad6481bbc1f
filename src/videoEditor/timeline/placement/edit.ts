import { isSpokenCaption } from '../../model/captions';
import { type Hold, sortElements, type TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { listElements, type SceneTracks } from '../../model/tracks';
import { followGaps, listArrived } from './gaps';
import { findWrittenSpeeches } from './handwritten';
import {
  carrierOf,
  groupTakes,
  isRightBehind,
  isUnder,
  lastMoment,
  shotsOf,
  type Takes,
  takeOf,
  wordsOf,
} from './holds';
import { holdOnLowered } from './lowered';
import { byId, startAt, startsOf } from './mainTrack';
import { findHeldSounds } from './partedSpeech';
import { findChapterSongs, findFirstSongs, holdFirstChapter, partsSong, pastesSong } from './songs';
import { findsMusic, speakersOnce } from './speakers';
import { groupLasting } from './titles';

export interface MagnetRules {
  linkageEnabled: boolean;
  /** The magnet is on unless this says false. Without it the clips stay where the edit left them, also with gaps. */
  mainTrackMagnetEnabled?: boolean;
  /** The assets tell which films can be heard. */
  mediaAssets?: readonly MediaAsset[];
}

type ElementsById = ReadonlyMap<string, TimelineElement>;

/** What each element lay on before an edit, and which sounds go as one, or with others. */
function findHeld(
  tracks: Record<'before' | 'after' | 'packed', SceneTracks>,
  elementsBefore: ElementsById,
  { linkageEnabled, mediaAssets }: MagnetRules,
) {
  const { before, after } = tracks;
  const soundsAfter = startsOf(after.audio.flatMap(({ elements }) => elements));
  const isLeaving = ({ id, type, startTime }: TimelineElement) =>
    type === 'audio' && soundsAfter.get(id) !== startTime;
  const { wholes, holds, apart } = findHeldSounds(tracks, mediaAssets ?? [], isLeaving);
  const lowered = holdOnLowered(before, after, mediaAssets ?? []);
  for (const [id, hold] of lowered) holds.set(id, hold);
  // What is left of a caption that the edit itself has cut is a whole one.
  for (const { id, duration } of after.overlay.flatMap(({ elements }) => elements.filter(isSpokenCaption))) {
    const hold = holds.get(id);
    if (hold && elementsBefore.get(id)?.duration !== duration)
      holds.set(id, { ...hold, length: duration, shared: undefined });
  }
  const isMusic = findsMusic(before);
  // Songs that follow on others go with those, and not with a shot, as long as these are there. The first begins with the film.
  const staying = [...new Set(wholes.values())].filter(sound => !isLeaving(sound));
  const isRearranged = linkageEnabled && pastesSong(elementsBefore, after, isMusic);
  const areUnderAll = partsSong(listArrived(tracks), before.main, staying, holds, isMusic);
  const chapterSongs = findChapterSongs(before.main, areUnderAll ? [] : staying, holds, isMusic);
  const firstSongs: ElementsById =
    isRearranged || chapterSongs.size > 0 ? new Map() : findFirstSongs(before.main, staying, holds, isMusic);
  /** What held the songs that go with another one now. Only those of copied films still wait. */
  const nextSongHolds = new Map<string, Hold>();
  for (const [id, first] of firstSongs) {
    const hold = elementsBefore.get(id)?.hold;
    if (hold) nextSongHolds.set(id, first.filmCopy ? hold : { ...hold, late: undefined });
    holds.delete(id);
  }
  // Where songs lie under the whole film, they may begin behind its title picture.
  const [, second] = areUnderAll ? sortElements(before.main.elements) : [];
  const latest = second?.startTime ?? 0;
  for (const { id, startTime } of firstSongs.values()) if (startTime <= latest) holds.delete(id);
  for (const [id, hold] of holdFirstChapter(before.main, after.main, chapterSongs, holds))
    holds.set(id, hold);
  return {
    holdsBefore: holds,
    lowered,
    nextSongHolds,
    wholes,
    apart,
    isMusic,
    staying,
    isRearranged,
    chapterSongs,
    firstSongs,
  };
}

export type Edit = ReturnType<typeof readEdit>;

/** What an edit has moved, deleted and left, asked once. `packed` is `after` with its main track packed, while the magnet is on. */
export function readEdit(tracks: Record<'before' | 'after' | 'packed', SceneTracks>, rules: MagnetRules) {
  const { before, after, packed } = tracks;
  const { mediaAssets = [] } = rules;
  const elementsBefore = byId(listElements(before).map(({ element }) => element));
  /** New ones count as moved. */
  const isMoved = ({ id, startTime }: TimelineElement) => elementsBefore.get(id)?.startTime !== startTime;
  const held = findHeld(tracks, elementsBefore, rules);
  const speakersBefore = speakersOnce({ tracks: before, mediaAssets });
  const isStaying = (element: TimelineElement) => !isMoved(element);
  const writtenFor = findWrittenSpeeches(tracks, isStaying, speakersBefore, held.holdsBefore);
  // Another speech may be heard there, too, until their picture has its own place.
  for (const id of held.lowered.keys()) writtenFor.delete(id);
  /** Captions that were written for a speech go with that, and not with the shots over which they lie. */
  const holdsOnShots = new Map([...held.holdsBefore].filter(([id]) => !writtenFor.has(id)));
  const places = followGaps(tracks, holdsOnShots);

  const { away: awayBefore = [] } = after.main;
  const wasAway = new Set(awayBefore.map(({ element }) => element));
  const { gaps: gapsBefore = [] } = before.main;
  const gapTakes = groupTakes(gapsBefore);
  const shotTakes = groupTakes(shotsOf(packed));
  const heldTakes = new Set([...holdsOnShots.values()].map(hold => hold?.take));
  const heirs = new Set(places.heirs.values());
  /** What lies behind the end of a still picture goes to a new one that is put there, unless that has its own things, or another's. */
  function findNext(shot: TimelineElement, hold: Hold): TimelineElement | undefined {
    if (shot.type !== 'image' || hold.from < lastMoment(shot)) return undefined;
    return places.arrived.find(
      next => isRightBehind(next, shot) && !heirs.has(next) && !heldTakes.has(takeOf(next)),
    );
  }
  /** The shot or sound on which an element lay, the one that has its place now, and how long it was there if that is about as long. */
  function findCarriers(element: TimelineElement, hold: Hold, takesBefore: Takes) {
    const isAway = wasAway.has(element);
    // Recognised times are rounded: the piece under a caption says it, also where it begins a little before that.
    const said =
      isSpokenCaption(element) &&
      !isAway &&
      takesBefore.get(hold.take)?.find(piece => isUnder(piece, element));
    const shot = said || carrierOf(hold, isAway ? gapTakes : takesBefore);
    const heir = shot && places.heirs.get(shot.id);
    const length = shot && places.lengths.get(shot.id);
    const next = shot && !heir && findNext(shot, hold);
    if (next) return { shot: startAt(shot, next.startTime), heir: next, length };
    if (!heir || heir.id === shot.id) return { shot, heir, length };
    // Captions that have gone with their shot don't come back on one that has its own things, nor does what was said in a part cut out
    // of a film.
    const isCutOut = hold.isHeard && shotTakes.has(takeOf(shot));
    return { shot, heir: isCutOut || (isAway && heldTakes.has(takeOf(heir))) ? undefined : heir, length };
  }

  return {
    ...tracks,
    ...rules,
    ...held,
    ...places,
    mediaAssets,
    elementsBefore,
    isMoved,
    speakersBefore,
    writtenFor,
    awayBefore,
    wasAway,
    shotTakes,
    lastingTakes: groupLasting(shotsOf(packed), places.gaps),
    /** The shots before and now, with the places of deleted ones. */
    takes: [groupTakes(shotsOf(before), gapsBefore), groupTakes(shotsOf(packed), places.gaps)] as const,
    findCarriers,
    /** By the ids of elements, what they lie on now. Whoever puts one elsewhere notes it here. */
    holds: new Map([...held.holdsBefore, ...held.nextSongHolds]),
    /** What an element lay on, or did until it went away. */
    holdOf: (element: TimelineElement) =>
      wasAway.has(element) ? wordsOf(element.hold) : held.holdsBefore.get(element.id),
  };
}
