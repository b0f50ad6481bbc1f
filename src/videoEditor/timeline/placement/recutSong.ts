import { sourceKeyOf } from '../../media/waveform/waveformSummary';
import { type AudioElement, elementEnd, type TimelineElement } from '../../model/elements';
import { generateUUID } from '../../model/ids';
import { elementVolumeDb, type FadeSide, isElementMuted, VOLUME_DB_MIN } from '../../model/sound';
import type { MediaTime } from '../../model/time';
import { fitFades } from '../edits/followLength';
import { isAt, lastMoment, momentAt, type Place, takeOf } from './holds';
import { holdOfPiece } from './wholeSounds';

export const levelOf = (piece: TimelineElement) =>
  isElementMuted(piece) ? VOLUME_DB_MIN : elementVolumeDb(piece);

export const ofSameSong = (pieces: readonly AudioElement[], piece: AudioElement) =>
  pieces.filter(other => sourceKeyOf(other) === sourceKeyOf(piece));

type Fades = Pick<AudioElement, FadeSide>;

/** How a song fades out and in again at a cut within it. */
export function fadesAt(time: MediaTime, pieces: readonly AudioElement[]): Fades {
  const last = pieces.find(piece => elementEnd(piece) === time);
  const next = pieces.find(({ startTime }) => startTime === time);
  return last && next ? { fadeOut: last.fadeOut, fadeIn: next.fadeIn } : {};
}

/** Where music is to be quiet: as one of these pieces, if possible of the same song. */
export interface QuietPlace extends Place {
  as: readonly AudioElement[];
  /** At its beginning and its end. */
  fades: readonly [Fades, Fades];
}

/**
 * The pieces of a song, cut anew where that has to change: it is quiet in these places, and elsewhere no longer `lowered`. It is one
 * recording, in which only the cuts move.
 */
export function recutSong(
  pieces: readonly AudioElement[],
  lowered: ReadonlyMap<string, AudioElement>,
  places: readonly QuietPlace[],
): readonly AudioElement[] {
  const parts: { startTime: MediaTime; piece: AudioElement; as: AudioElement; isQuiet: boolean }[] = [];
  const edges = [...pieces, ...places].flatMap(place => [place.startTime, elementEnd(place)]);
  for (const startTime of [...new Set(edges)].sort((a, b) => a - b)) {
    const piece = pieces.find(one => isAt(one, startTime));
    if (!piece) continue;
    const quiet = places.findLast(place => isAt(place, startTime))?.as;
    const as = quiet ? (ofSameSong(quiet, piece)[0] ?? quiet[0]) : lowered.get(piece.id);
    // Cuts that have nothing to do with quiet places stay.
    const last = pieces[pieces.indexOf(piece) - 1];
    const isOwnCut = startTime === piece.startTime && last && !lowered.has(last.id) && !as;
    const before = parts.at(-1);
    if (!before || isOwnCut || levelOf(before.as) !== levelOf(as ?? piece))
      parts.push({ startTime, piece, as: as ?? piece, isQuiet: quiet !== undefined });
  }
  const isSame = ({ startTime, piece, as }: (typeof parts)[number], at: number) =>
    pieces[at]?.startTime === startTime && levelOf(piece) === levelOf(as);
  if (parts.length === pieces.length && parts.every(isSame)) return pieces;

  const fades = new Map(
    places.flatMap(place => [
      [place.startTime, place.fades[0]],
      [elementEnd(place), place.fades[1]],
    ]),
  );
  const fadesNow = (time: MediaTime) => fades.get(time) ?? fadesAt(time, pieces);
  const unused = new Set(pieces.map(({ id }) => id));
  let last: string | undefined;
  /** A selected piece must not turn into another: a quiet one goes with its talk, and a loud one with the quiet one before it. */
  function findId(as: AudioElement, isQuiet: boolean): string {
    const behind = pieces.slice(pieces.findIndex(({ id }) => id === last) + 1);
    const own = isQuiet ? as : behind.find(({ id }) => !last || !lowered.has(id));
    last = own?.id;
    return own && levelOf(own) === levelOf(as) && unused.delete(own.id) ? own.id : generateUUID();
  }
  return parts.map(({ startTime, piece, as, isQuiet }, at) => {
    const end = parts[at + 1]?.startTime;
    const duration = (end ?? elementEnd(pieces.at(-1) ?? piece)) - startTime;
    const placed: AudioElement = {
      ...piece,
      id: findId(as, isQuiet),
      take: takeOf(piece),
      params: { ...piece.params, volume: elementVolumeDb(as), muted: isElementMuted(as) },
      startTime,
      trimStart: Math.round(momentAt(piece, startTime)),
      trimEnd: piece.trimEnd + Math.round(lastMoment(piece) - momentAt(piece, startTime + duration)),
      fadeIn: (at === 0 ? pieces[0] : fadesNow(startTime))?.fadeIn,
      fadeOut: (end === undefined ? pieces.at(-1) : fadesNow(end))?.fadeOut,
      hold: holdOfPiece(piece.hold, { startTime, duration }, piece),
    };
    return { ...placed, ...fitFades(placed, duration), duration };
  });
}
