import {
  type AudibleElement,
  elementEnd,
  isAudibleElement,
  type TimelineElement,
  type VideoElement,
} from '../../model/elements';
import { generateUUID } from '../../model/ids';
import { retimeRate } from '../../model/retime';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { followTrim } from '../edits/followLength';
import { cutElement } from '../edits/splitElement';
import { applyElementPatch } from '../edits/updateElements';
import type { Interval } from './intervals';
import { type Stretch, traceClips } from './stretches';

const SYNC_TOLERANCE = TICKS_PER_SECOND / 500;

const sourceZero = (clip: AudibleElement) => clip.startTime - clip.trimStart / retimeRate(clip);

/** Whether a sound plays what the film's picture shows. One that the user has moved is his own. */
export function isInSync(sound: TimelineElement, film: VideoElement): boolean {
  return (
    sound.type === 'audio' &&
    sound.sourceType === 'upload' &&
    sound.mediaId === film.mediaId &&
    retimeRate(sound) === retimeRate(film) &&
    Math.abs(sourceZero(sound) - sourceZero(film)) <= SYNC_TOLERANCE &&
    sound.startTime < elementEnd(film) &&
    elementEnd(sound) > film.startTime
  );
}

/** The films whose sound stands on a track of its own. */
const separatedFilms = (tracks: readonly TimelineTrack[]) =>
  tracks
    .flatMap(track => track.elements)
    .filter((clip): clip is VideoElement => clip.type === 'video' && clip.isSourceAudioEnabled === false);

/** A film may lie over itself, masked or blurred for example. Its sound goes with the lowest one. */
function lowestFilms(films: readonly VideoElement[]): VideoElement[] {
  const lowest: VideoElement[] = [];
  for (const film of films.toReversed())
    if (!lowest.some(other => other.startTime < elementEnd(film) && film.startTime < elementEnd(other)))
      lowest.push(film);
  return lowest;
}

const newEnd = ({ newStart, startTime, endTime, factor }: Stretch) =>
  newStart + (endTime - startTime) * factor;

function joinStretches(stretches: readonly Stretch[], films: readonly VideoElement[]): Stretch[] {
  const joined: Stretch[] = [];
  for (const stretch of stretches) {
    const last = joined.at(-1);
    // Two copies of a film that has gone may both show it.
    if (last && stretch.startTime < last.endTime - SYNC_TOLERANCE) continue;
    const wasShown = films.some(
      film =>
        last &&
        film.startTime < stretch.startTime - SYNC_TOLERANCE &&
        elementEnd(film) > last.endTime + SYNC_TOLERANCE,
    );
    // Between its pictures, a sound goes on under others.
    if (last && !wasShown) {
      const room = Math.floor((stretch.newStart - newEnd(last)) / last.factor);
      last.endTime += Math.max(0, Math.min(stretch.startTime - last.endTime, room));
    }
    const goesOn =
      last?.factor === stretch.factor &&
      Math.abs(stretch.startTime - last.endTime) <= SYNC_TOLERANCE &&
      Math.abs(stretch.newStart - newEnd(last)) <= SYNC_TOLERANCE;
    if (last && goesOn) last.endTime = stretch.endTime;
    else joined.push({ ...stretch });
  }
  return joined;
}

function moveStretch(sound: TimelineElement, stretch: Stretch): TimelineElement {
  const piece = { ...cutElement(sound, stretch), startTime: stretch.newStart };
  if (stretch.factor === 1 || !isAudibleElement(stretch.clip)) return piece;
  const { rate = 1, maintainPitch } = stretch.clip.retime ?? {};
  return applyElementPatch({ element: piece, patch: { retime: { rate, maintainPitch } } });
}

function drawOut(sound: TimelineElement, { startTime, endTime }: Interval): TimelineElement {
  const [head, tail] = [sound.startTime - startTime, endTime - elementEnd(sound)];
  if (head <= 0 && tail <= 0) return sound;
  const inSource = (time: MediaTime) => Math.round(time * (isAudibleElement(sound) ? retimeRate(sound) : 1));
  const duration = endTime - startTime;
  return {
    ...sound,
    ...followTrim({ element: sound, startTime, duration }),
    startTime,
    duration,
    trimStart: Math.max(0, sound.trimStart - inSource(head)),
    trimEnd: Math.max(0, sound.trimEnd - inSource(tail)),
  };
}

/** Where a sound goes with its films. Nothing when it has none, or when they are gone: then it stays. */
function carry(
  sound: TimelineElement,
  before: readonly VideoElement[],
  after: readonly VideoElement[],
): TimelineElement[] | undefined {
  const films = lowestFilms(before.filter(film => isInSync(sound, film)));
  if (films.length === 0) return undefined;
  const [start, end] = [sound.startTime, elementEnd(sound)];
  const parts = traceClips(films, after)({ startTime: start, endTime: end });
  const kept = parts
    .flatMap(part => part.kept)
    .filter(({ clip }) => {
      // A film that was there before is no new piece of these, though it may show the same.
      const earlier = before.find(({ id }) => id === clip.id);
      return !earlier || isInSync(sound, earlier);
    });
  const stretches = joinStretches(kept, films);
  const [first, last] = [stretches[0], stretches.at(-1)];
  const [head, tail] = [parts[0]?.clip, parts.at(-1)?.clip];
  const isEdge = (side: 'start' | 'end', time: MediaTime) =>
    time >= start &&
    time <= end &&
    parts.some(({ clip }) => (side === 'start' ? clip.startTime : elementEnd(clip)) === time);
  if (!head || !tail) return undefined;
  if (!first || !last) {
    // The film may show another stretch of itself now.
    const film = after.find(({ id }) => id === head.id);
    if (!film || start !== head.startTime || end !== elementEnd(head)) return undefined;
    const { startTime, duration, trimStart, trimEnd } = film;
    return [{ ...sound, startTime, duration, trimStart, trimEnd }];
  }
  // Where a stretch shares an edge with its film, also between two pieces, a picture that is drawn out takes it along.
  const edges = new Map(
    stretches.map(stretch => [
      stretch,
      {
        from: kept.find(({ startTime }) => startTime === stretch.startTime && isEdge('start', startTime)),
        to: kept.find(({ endTime }) => endTime === stretch.endTime && isEdge('end', endTime)),
      },
    ]),
  );
  // Sound that begins before its picture, or outlasts it, goes on doing so unless that edge was cut.
  if (first.startTime === head.startTime) {
    const lead = Math.min(first.startTime - start, Math.floor(first.newStart / first.factor));
    first.startTime -= lead;
    first.newStart -= Math.round(lead * first.factor);
  }
  if (last.endTime === elementEnd(tail)) last.endTime = end;

  const pieces = stretches.map((stretch, index) => {
    const piece = moveStretch(sound, stretch);
    const { from, to } = edges.get(stretch) ?? {};
    const drawn = drawOut(piece, {
      startTime: Math.min(piece.startTime, from?.clip.startTime ?? Infinity),
      endTime: Math.max(elementEnd(piece), to ? elementEnd(to.clip) : 0),
    });
    return { ...drawn, id: index === 0 ? sound.id : generateUUID() };
  });
  // Played faster, a rest of a tick has no length.
  return pieces.filter(({ duration }) => duration > 0);
}

/** Lets a sound that was separated from its film follow it through an edit, and the packing after that. */
export function followFilms({
  before,
  edited,
  packed,
}: Record<'before' | 'edited' | 'packed', readonly TimelineTrack[]>) {
  const [oldFilms, editedFilms, films] = [before, edited, packed].map(separatedFilms);
  const oldSounds = new Set(before.flatMap(track => track.elements));
  return (sound: TimelineElement): TimelineElement[] | undefined => {
    // A sound that the edit itself has made or changed is only packed with its film.
    const carried = carry(sound, (oldSounds.has(sound) ? oldFilms : editedFilms) ?? [], films ?? []);
    const [only] = carried ?? [];
    const isSame = (['startTime', 'duration', 'trimStart'] as const).every(key => only?.[key] === sound[key]);
    return carried?.length === 1 && isSame ? [sound] : carried;
  };
}
