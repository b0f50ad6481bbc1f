import { type AudioElement, elementEnd, sortElements, type TimelineElement } from '../../model/elements';
import { generateUUID } from '../../model/ids';
import { elementVolumeDb, isElementMuted, VOLUME_DB_MIN } from '../../model/sound';
import type { MediaTime } from '../../model/time';
import { listElements, mapTracks, type SceneTracks } from '../../model/tracks';
import { fitFades } from '../edits/followLength';
import type { Edit } from './edit';
import {
  findCarrier,
  isAt,
  lastMoment,
  listRuns,
  momentAt,
  overlap,
  type Place,
  type Run,
  takeOf,
  withoutWait,
} from './holds';
import { byId } from './mainTrack';
import { isFainter, isVoice, speakersOnce } from './speakers';
import { CARELESSNESS, holdOfPiece } from './wholeSounds';

/** Nobody raises the music for less between two talks. */
const SHORTEST_RISE = CARELESSNESS / 2;
/** What is quiet for much longer than somebody talks is so for another reason. */
const LEAST_TALK = 1 / 3;

const levelOf = (piece: TimelineElement) => (isElementMuted(piece) ? VOLUME_DB_MIN : elementVolumeDb(piece));

interface Part {
  piece: AudioElement;
  startTime: MediaTime;
}

/** The parts of a song, each until the next one begins: quiet ones where their talks are now, and the others around them. */
function findParts(
  song: Place,
  pieces: readonly AudioElement[],
  quiet: ReadonlyMap<AudioElement, readonly Place[]>,
): Part[] {
  const places = [...quiet]
    .flatMap(([piece, own]) => own.map(place => ({ ...place, piece })))
    .sort((a, b) => a.startTime - b.startTime);
  // What came right behind a quiet piece still does. Other cuts stay where they are.
  const others = pieces
    .flatMap((piece, at) => {
      const last = quiet.get(pieces[at - 1] ?? piece)?.at(-1);
      return quiet.has(piece) ? [] : { piece, startTime: last ? elementEnd(last) : piece.startTime };
    })
    .sort((a, b) => a.startTime - b.startTime);
  const cuts = [song, ...others, ...places].map(({ startTime }) => startTime).concat(places.map(elementEnd));
  const parts: Part[] = [];
  for (const time of cuts.sort((a, b) => a - b)) {
    // Before them all, the music is as loud as anywhere.
    const heard =
      places.findLast(place => isAt(place, time)) ??
      others.findLast(({ startTime }) => startTime <= time) ??
      others.toSorted((a, b) => levelOf(b.piece) - levelOf(a.piece))[0];
    if (!heard || !isAt(song, time)) continue;
    const last = parts.at(-1);
    const isShort = last && time - last.startTime < Math.min(SHORTEST_RISE, last.piece.duration);
    if (isShort && quiet.has(heard.piece) && !quiet.has(last.piece)) parts.pop();
    if (heard.piece !== parts.at(-1)?.piece)
      parts.push({ piece: heard.piece, startTime: parts.length > 0 ? time : song.startTime });
  }
  return parts;
}

/** The pieces of a song, cut anew. It is one recording, which stays where it is, and begins and ends as it did. */
function cutAnew(song: Place, pieces: readonly AudioElement[], parts: readonly Part[]): AudioElement[] {
  const [first, last] = [pieces[0], pieces.at(-1)];
  const ids = new Set<string>();
  return parts.map(({ piece, startTime }, at) => {
    const id = ids.has(piece.id) ? generateUUID() : piece.id;
    ids.add(id);
    const end = parts[at + 1]?.startTime ?? elementEnd(song);
    const placed: AudioElement = {
      ...piece,
      id,
      take: takeOf(piece),
      startTime,
      trimStart: Math.round(momentAt(piece, startTime)),
      trimEnd: piece.trimEnd + Math.round(lastMoment(piece) - momentAt(piece, end)),
      fadeIn: (at === 0 ? first : piece === first ? undefined : piece)?.fadeIn,
      fadeOut: (at === parts.length - 1 ? last : piece === last ? undefined : piece)?.fadeOut,
      hold: holdOfPiece(piece.hold, { ...song, startTime }, piece),
    };
    return { ...placed, ...fitFades(placed, end - startTime), duration: end - startTime };
  });
}

/**
 * Where a song was cut, and made quieter under all its talks, the quiet parts go with these when shots take them along. The music
 * doesn't jump: only the cuts between its pieces move.
 */
export function followTalks(
  { before, mediaAssets, holdsBefore, holds }: Edit,
  settled: SceneTracks,
): SceneTracks {
  const piecesBefore = byId(before.audio.flatMap(({ elements }) => elements));
  const elementsNow = byId(listElements(settled).map(({ element }) => element));
  // A track may be muted only while the pictures are put in order.
  const audio = before.audio.map(track => ({ ...track, muted: false }));
  const listSpeakers = speakersOnce({ tracks: { ...before, audio }, mediaAssets });
  const isAsBefore = ({ id, duration, trimStart }: TimelineElement) =>
    piecesBefore.get(id)?.duration === duration && piecesBefore.get(id)?.trimStart === trimStart;

  /** While it waits for the song before it, a piece still belongs where it would be without that. */
  const placeBefore = (piece: AudioElement): Place =>
    withoutWait(piecesBefore.get(piece.id) ?? piece, holdsBefore.get(piece.id));

  function listTalks(piece: AudioElement, under: Place): TimelineElement[] {
    const speakers = listSpeakers();
    const sung = speakers.find(({ clip }) => clip.id === piece.id)?.speech ?? 0;
    const voices = speakers.filter(speaker => isVoice(speaker) && isFainter(sung, speaker.speech));
    return sortElements(voices.flatMap(({ clip }) => (findCarrier([under], clip) ? clip : [])));
  }

  /** Where a piece that was quiet for talks is to be heard now. Each of them has it until the next one begins. */
  function followOwn(piece: AudioElement, isLast: boolean): Place[] {
    const was = placeBefore(piece);
    const late = holds.get(piece.id)?.late ?? 0;
    const end = elementEnd(was);
    // The last ones may be heard beyond the end of the song.
    const talks = listTalks(piece, isLast ? { ...was, duration: Infinity } : was);
    const [first, last] = [talks[0], talks.at(-1)];
    if (!first || !last) return [];
    const talkLength = elementEnd(last) - first.startTime;
    if (talkLength < (Math.max(end, elementEnd(last)) - was.startTime) * LEAST_TALK) return [];
    return talks.flatMap((talk, index) => {
      const now = elementsNow.get(talk.id);
      if (!now) return [];
      const lead = talk === first && talk.startTime < end ? talk.startTime - was.startTime : 0;
      const latest = isLast ? Math.max(end, elementEnd(talk)) : end;
      const pause = Math.min(latest, talks[index + 1]?.startTime ?? latest) - elementEnd(talk);
      return { startTime: now.startTime - lead + late, duration: now.duration + lead + pause };
    });
  }

  /** The pieces of a song, which are the same ones where nothing is to move. */
  function recut(song: Run): AudioElement[] {
    const pieces = song.clips.filter(clip => clip.type === 'audio');
    // Volume that was drawn with keyframes stays.
    if (pieces.length < 2 || !pieces.every(piece => isAsBefore(piece) && !piece.animations)) return pieces;
    const loudest = Math.max(...pieces.map(levelOf));
    const isLowered = (piece: AudioElement) => levelOf(piece) < loudest;
    const lowered = pieces.filter(isLowered);
    if (lowered.length === 0) return pieces;
    // Where somebody talks under the loudest parts as well, the others are quiet for another reason, such as an opening.
    const isTalkedOver = (piece: AudioElement) => listTalks(piece, placeBefore(piece)).length > 0;
    if (pieces.some(piece => !isLowered(piece) && isTalkedOver(piece))) return pieces;
    const places = lowered.map(piece => [piece, followOwn(piece, piece === pieces.at(-1))] as const);
    const quiet = new Map(
      places.filter(([, own]) =>
        own.some(place => overlap(place, song) > 0 && song.startTime - place.startTime < CARELESSNESS),
      ),
    );
    if (quiet.size === 0) return pieces;
    const parts = findParts(song, pieces, quiet);
    const isSame =
      parts.length === pieces.length &&
      parts.every(({ piece, startTime }, at) => piece === pieces[at] && piece.startTime === startTime);
    return isSame ? pieces : cutAnew(song, pieces, parts);
  }

  return mapTracks(settled, track => {
    if (track.type !== 'audio' || track.locked) return track;
    const elements = listRuns(track.elements).flatMap(recut);
    const known = new Set(track.elements);
    return elements.every(element => known.has(element)) ? track : { ...track, elements };
  });
}
