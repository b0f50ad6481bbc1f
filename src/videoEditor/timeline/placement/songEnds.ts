import { type AudioElement, elementEnd, sortElements, type TimelineElement } from '../../model/elements';
import { elementFades, shareFades } from '../../model/sound';
import type { MediaTime } from '../../model/time';
import { mapTrackElements, mapTracks, type SceneTracks, type TimelineTrack } from '../../model/tracks';
import { elementSourceSpan } from '../edits/elementPatch';
import type { Edit } from './edit';
import { endOf, groupTakes, isSamePlace, listRuns, overlap, rateOf, SLIVER, takeOf } from './holds';
import { byId } from './mainTrack';
import { isNoise, LONGEST_EFFECT, MOST } from './overCuts';
import { levelOf } from './recutSong';
import { isVoice, speakersOnce } from './speakers';
import { isCutWithFilm, NEAR, SHORTEST_SONG } from './wholeSounds';

/** Tells which sounds are songs that were cut off where the pictures end, and that the edit itself leaves as they are. */
function findsCutOff({ before, after, takes, wholes, holdsBefore, chapterSongs, isMusic }: Edit) {
  const filmEnd = endOf(before.main.elements);
  const edited = byId(after.audio.flatMap(({ elements }) => elements));
  const gapTakes = groupTakes(before.main.gaps ?? []);
  /** What begins behind a song has its own picture there, or gets one. Once that is deleted it only waits. */
  const isFollowed = (song: TimelineElement) =>
    before.audio.some(({ elements }) =>
      elements.some(
        sound =>
          sound.startTime > elementEnd(song) - NEAR && !gapTakes.has(holdsBefore.get(sound.id)?.take ?? ''),
      ),
    );
  /** Rain, for example, belongs to its shot. Under a film of a single one, a long recording is a song. */
  function isOfShot(sound: AudioElement): boolean {
    const whole = wholes.get(sound.id) ?? sound;
    const isUnderAll = whole.startTime < NEAR && elementSourceSpan(sound) >= LONGEST_EFFECT;
    return chapterSongs.has(whole) || (!isUnderAll && isNoise(whole, holdsBefore.get(whole.id)));
  }
  return (sound: TimelineElement): sound is AudioElement => {
    if (!isMusic(sound) || !isSamePlace(sound, edited.get(sound.id)) || isFollowed(sound)) return false;
    if (isCutWithFilm(sound)) return true;
    const isCutOff =
      sound.trimEnd > 0 && sound.ownEnd !== elementEnd(sound) && Math.abs(elementEnd(sound) - filmEnd) < NEAR;
    // What was taken out of a film goes with that.
    const isOfFilm = takes[0].has(takeOf(sound));
    return isCutOff && !isOfFilm && elementSourceSpan(sound) >= SHORTEST_SONG && !isOfShot(sound);
  };
}

/** A song in the length in which it ends with the film, or with its recording. One of which nothing would be left stays. */
function cutOffAt(song: AudioElement, filmEnd: MediaTime): AudioElement {
  const rate = rateOf(song);
  const longest = song.duration + Math.floor(song.trimEnd / rate);
  const room = Math.min(filmEnd - song.startTime, longest);
  const duration = room < SLIVER ? song.duration : room;
  const { fadeIn, fadeOut } = shareFades({ ...elementFades(song), duration });
  return {
    ...song,
    fadeIn: fadeIn || undefined,
    fadeOut: fadeOut || undefined,
    duration,
    trimEnd: Math.max(0, song.trimEnd + Math.round((song.duration - duration) * rate)),
    endWithFilm: song.startTime + duration,
  };
}

/**
 * The pieces of a song, cut off at the film's end. One that lies behind that is gone when it comes back once the one before it is drawn out:
 * the two are as loud, or that is only quiet for a talk. However short the last one is until the talks have their place, it fades out as
 * the song did before.
 */
function cutOffPieces(
  pieces: readonly TimelineElement[],
  { fadeOut }: AudioElement,
  filmEnd: MediaTime,
  isTalkedOver: (piece: TimelineElement) => boolean,
): readonly TimelineElement[] {
  const heard = pieces.filter(({ startTime }) => startTime < filmEnd - SLIVER);
  const [lastHeard, last] = [heard.at(-1), pieces.at(-1)];
  if (last?.type !== 'audio') return pieces;
  const levels = new Set((lastHeard && isTalkedOver(lastHeard) ? heard : heard.slice(-1)).map(levelOf));
  const comesBack = (piece: TimelineElement) => levels.has(levelOf(piece)) && !piece.animations;
  return lastHeard?.type === 'audio' && pieces.slice(heard.length).every(comesBack)
    ? [...heard.slice(0, -1), cutOffAt({ ...lastHeard, fadeOut }, filmEnd)]
    : [...pieces.slice(0, -1), cutOffAt({ ...last, fadeOut }, filmEnd)];
}

const lastOf = (track: TimelineTrack | undefined) => sortElements(track?.elements ?? []).at(-1);

/**
 * A song that was cut off where the pictures end still ends there once an edit has moved their end: it is cut off further, or drawn out
 * again as far as its recording reaches.
 */
export function endWithFilm(edit: Edit, settled: SceneTracks): SceneTracks {
  const filmEnd = endOf(settled.main.elements);
  const isFilmAsLong = filmEnd === endOf(edit.before.main.elements);
  const { before, mediaAssets, isMusic } = edit;
  const isCutOff = findsCutOff(edit);
  const listSpeakers = speakersOnce({ tracks: settled, mediaAssets });
  const isTalkedOver = (piece: TimelineElement) =>
    listSpeakers().some(
      speaker => isVoice(speaker) && !isMusic(speaker.clip) && overlap(speaker.clip, piece) > SLIVER,
    );
  const soundsBefore = byId(before.audio.flatMap(({ elements }) => elements));
  /** The pictures behind a song may be deleted only to put others there, which have a closing tune, or none. */
  function keepOwnEnd(sound: TimelineElement): TimelineElement {
    const [end, soundBefore] = [elementEnd(sound), soundsBefore.get(sound.id)];
    const isReached = Math.abs(end - filmEnd) < NEAR && soundBefore && elementEnd(soundBefore) === end;
    return isReached && isMusic(sound) ? { ...sound, ownEnd: end } : sound;
  }
  return mapTracks(settled, track => {
    const last = lastOf(before.audio.find(({ id }) => id === track.id));
    const pieces = listRuns(track.elements).at(-1)?.clips ?? [];
    if (track.locked) return track;
    if (!last || !pieces[0] || takeOf(pieces[0]) !== takeOf(last) || !isCutOff(last))
      return isFilmAsLong ? track : mapTrackElements(track, keepOwnEnd);
    // One that begins with a later picture may have moved with that.
    const isMoved =
      endOf(pieces) !== elementEnd(last) && endOf(pieces) - pieces[0].startTime > filmEnd * MOST;
    if (isFilmAsLong && !isMoved) return track;
    const others = track.elements.filter(element => !pieces.includes(element));
    const cut = cutOffPieces(pieces, last, filmEnd, isTalkedOver);
    const by = endOf(cut) - endOf(pieces);
    // What holds it tells its length, too.
    const held = cut.map(piece =>
      piece.hold ? { ...piece, hold: { ...piece.hold, length: piece.hold.length + by } } : piece,
    );
    return { ...track, elements: [...others, ...held] };
  });
}
