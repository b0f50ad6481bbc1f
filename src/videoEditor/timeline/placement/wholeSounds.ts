import { sourceKeyOf } from '../../media/waveform/waveformSummary';
import {
  type AudioElement,
  elementEnd,
  type Hold,
  sortElements,
  type TimelineElement,
} from '../../model/elements';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { elementSourceSpan } from '../edits/elementPatch';
import {
  findCarrier,
  groupTakes,
  isRightBehind,
  isSamePlace,
  listRuns,
  overlap,
  type Place,
  placeOf,
  type Run,
  SLIVER,
  shotsOf,
  takeOf,
  timeOf,
  withoutWait,
} from './holds';
import { findsMusic, type IsMusic, isSpeech } from './speakers';

/** A shorter recording may be an effect, which belongs to its moment of the shot. */
export const SHORTEST_SPEECH = 2 * TICKS_PER_SECOND;

export const isLongSpeech = (sound: TimelineElement) =>
  sound.type === 'audio' && elementSourceSpan(sound) >= SHORTEST_SPEECH && isSpeech(sound) !== false;

/** How far from the beginning of a shot a sound may be dropped that is meant for it. */
export const CARELESSNESS = TICKS_PER_SECOND;

/** How near to a cut a click on the ruler lands that is meant for it. */
export const NEAR = TICKS_PER_SECOND / 4;

/** The pause between two pieces of a sound may be so long. */
export const LONGEST_BREATH = TICKS_PER_SECOND;

/** Whether a piece of a sound is heard just when it was before it was cut off. */
export const isInStep = (piece: TimelineElement, sound: TimelineElement) =>
  Math.abs(piece.startTime - timeOf(sound, piece.trimStart)) < SLIVER;

/** What holds a sound holds its pieces, too. */
export const holdOfPiece = (hold: Hold | undefined, piece: Place, whole: Place): Hold | undefined =>
  hold && piece.startTime !== whole.startTime
    ? { ...hold, lead: hold.lead - (piece.startTime - whole.startTime) }
    : hold;

/** Whether an earlier piece of a sound lies on the same shot, which may be cut, too. */
export const isBeginningOf = (sound: TimelineElement, other: TimelineElement) =>
  takeOf(other) === takeOf(sound) &&
  other.trimStart < sound.trimStart &&
  sound.hold?.take !== undefined &&
  other.hold?.take === sound.hold.take;

/** A shorter sound is an effect, and goes with its own shots. */
export const SHORTEST_SONG = 10 * TICKS_PER_SECOND;

/** One song goes over into another when it ends at most so long before or after that begins. */
export const LONGEST_TRANSITION = 5 * TICKS_PER_SECOND;

/** Whether a song is cut off with the film. It belongs to all of that, however little is left of it. */
export const isCutWithFilm = (sound: TimelineElement) => sound.endWithFilm === elementEnd(sound);

/** Tells which sounds are songs, by what `findsMusic` answers. */
export const findsSongs =
  (isMusic: IsMusic) =>
  (sound: TimelineElement): sound is AudioElement =>
    (sound.duration >= SHORTEST_SONG || isCutWithFilm(sound)) && isMusic(sound);

/** Whether a sound was laid to the beginning of a shot, where it may wait for another one. */
export function beginsWithShot(
  sound: TimelineElement,
  hold: Hold | undefined,
  shots: readonly Place[],
  most: MediaTime = NEAR,
): boolean {
  const { startTime } = withoutWait(sound, hold);
  return shots.some(shot => Math.abs(shot.startTime - startTime) < most);
}

/** Whether one song goes over into another. What was copied with a film belongs to that, and to no other. */
export const goesOver = (last: AudioElement, next: AudioElement) =>
  last.startTime < next.startTime &&
  Math.abs(next.startTime - elementEnd(last)) <= LONGEST_TRANSITION &&
  next.filmCopy === last.filmCopy;

/**
 * A sound that was cut still goes as one, also when a pause was cut out of it, or a few words were spoken anew. Only pieces that
 * were laid on different shots go with those. What an edit takes away holds the others together no more. Answers by the id of each
 * piece the whole, with the id of the first one.
 */
export function findWholeSounds(
  tracks: SceneTracks,
  isLeaving: (sound: TimelineElement) => boolean = () => false,
): Map<string, TimelineElement> {
  const { main, audio } = tracks;
  const sounds = sortElements(audio.flatMap(track => track.elements));
  const shots = listRuns(main.elements);
  const places = groupTakes(shotsOf(tracks), main.gaps ?? []);
  const isHeld = (piece: TimelineElement) =>
    piece.hold && isSamePlace(piece, placeOf(piece, piece.hold, places));

  const takes = groupTakes(sounds);
  const isMusic = findsMusic(tracks);
  const isSong = findsSongs(isMusic);
  const speaks = (sound: TimelineElement): boolean =>
    sound.type === 'audio' && Boolean(isSpeech(sound)) && !isMusic(sound);
  /** When a piece would be heard if nothing had been cut out before it. */
  function findOrigin(piece: TimelineElement): MediaTime {
    const [first = piece] = takes.get(takeOf(piece)) ?? [];
    return timeOf(first, piece.trimStart);
  }

  /** The one shot on which a piece was laid, or would be when it waits for no other. */
  function findShot(piece: TimelineElement): Run | undefined {
    const hold = isHeld(piece) ? piece.hold : undefined;
    const home = withoutWait(piece, hold);
    return shots.find(
      shot =>
        (hold?.take && !hold.laid && shot.clips.some(clip => takeOf(clip) === hold.take)) ||
        (Math.abs(home.startTime - shot.startTime) < CARELESSNESS &&
          elementEnd(home) < elementEnd(shot) + CARELESSNESS),
    );
  }
  const isOnShot = (piece: TimelineElement) => findShot(piece) !== undefined;

  /** New words lie between the pieces of the others. Where these have shots of their own, what is longer, or has its own, too, is a sentence. */
  function listNewWords(piece: TimelineElement, last: TimelineElement): TimelineElement[] {
    const startTime = elementEnd(last);
    if (piece.startTime <= startTime) return [];
    const gap = { startTime, duration: piece.startTime - startTime };
    const around = [findShot(last), findShot(piece)];
    const isSentence = (sound: TimelineElement) =>
      !around.includes(undefined) &&
      (sound.duration >= SHORTEST_SPEECH || ![undefined, ...around].includes(findShot(sound)));
    /** A song that was cut along with the speech is heard with the rest of it, too. */
    const isHeardAround = (sound: TimelineElement) =>
      takes.get(takeOf(sound))?.some(other => Math.max(overlap(other, last), overlap(other, piece)) > SLIVER);
    return sounds.filter(
      sound => findCarrier([gap], sound) && !isLeaving(sound) && !isSentence(sound) && !isHeardAround(sound),
    );
  }

  /**
   * Whether a piece and its shots were fitted to each other, whatever held it before: the shots change where the pause before it begins or
   * ends, and it lies on a single one, or it begins just with one, and ends with another or follows new words. What waits for another
   * speech came there by chance.
   */
  function isFitted(piece: TimelineElement, last: TimelineElement, newWords: TimelineElement[]): boolean {
    if (piece.hold?.late && isHeld(piece)) return false;
    const [pauseStart, end] = [elementEnd(newWords.at(-1) ?? last), elementEnd(piece)];
    // Beside a mistake that was cut out, or in the gap that it leaves, they may change by chance.
    const isOnlyCut = isInStep(piece, last) && piece.startTime - pauseStart < SLIVER;
    const most = isOnlyCut ? NEAR : 2;
    const isChange = ({ startTime }: Run) =>
      [pauseStart, piece.startTime].some(time => Math.abs(startTime - time) <= most);
    if (isOnShot(piece) && shots.some(isChange)) return true;
    const endsWithShot = shots.some(
      shot => end - SLIVER < elementEnd(shot) && elementEnd(shot) <= end + CARELESSNESS,
    );
    return beginsWithShot(piece, undefined, shots, SLIVER) && (endsWithShot || newWords.length > 0);
  }

  function goesOn(piece: TimelineElement, last: TimelineElement, newWords: TimelineElement[]): boolean {
    const spoken = newWords.reduce((sum, { duration }) => sum + duration, 0);
    const pause = Math.abs(piece.startTime - elementEnd(last) - spoken);
    if (pause > LONGEST_BREATH) return false;
    const isSpoken = speaks(piece);
    // Music plays on over a mere cut, wherever that is.
    if (!isSpoken && pause < SLIVER && isInStep(piece, last)) return true;
    if (isSpoken && isFitted(piece, last, newWords)) return false;
    // Where a sentence was cut out, its pieces were apart until the new one came.
    if (newWords.length > 0 && isInStep(piece, last)) return true;
    const areHeld = isHeld(piece) && isHeld(last);
    const isSameTake = piece.hold?.take === last.hold?.take;
    if (areHeld && isSameTake && piece.hold?.take) {
      // A speech that was cut together with its only shot goes with the pieces of that, also where it has waited, or waits since.
      const ownShots = places.get(piece.hold.take) ?? [];
      const home = withoutWait(piece, piece.hold).startTime + Math.max(0, piece.hold.lead);
      const isCutWith = ownShots.some(shot =>
        [home, piece.startTime].some(time => Math.abs(time - shot.startTime) < SLIVER),
      );
      if (isSpoken && isCutWith) return false;
      // What was laid to a single one stays one when it is cut there.
      if (!piece.hold.laid) return true;
    }
    // Who cuts a longer one where the shots change, or together with one, wants to have its pieces with these, unless he has cut a mistake
    // out there. Behind one that was cut out before, the rest has closed up.
    const isAtChange = [piece.startTime, findOrigin(piece)].some(time =>
      main.elements.some(shot => Math.abs(time - shot.startTime) < CARELESSNESS),
    );
    const areShotsCutOut =
      main.elements.some(shot => isRightBehind(shot, last)) &&
      main.elements.some(shot => isRightBehind(piece, shot));
    const isOnlyCut = (pause < SLIVER || areShotsCutOut) && isInStep(piece, last);
    const isCutForShots = (isOnShot(piece) && isOnShot(last)) || (isAtChange && isOnlyCut);
    if (isCutForShots && isSpoken) return false;
    if (areHeld) return isSameTake;
    if (isInStep(piece, last)) return true;
    // What waits for the end of another shot's speech is no rest of that.
    if (piece.hold?.late && isHeld(piece) && !isSameTake) return false;
    // One that was moved belongs to what it is nearer to: the piece before it, or the beginning of its shot.
    const isAtShot = shots.some(
      shot => Math.abs(piece.startTime - shot.startTime) <= Math.max(pause, SLIVER),
    );
    return !isAtShot || !isOnShot(piece);
  }

  const wholes = new Map<string, TimelineElement>();
  // Of new words, too, some may have been spoken anew. All go with the speech around them, which begins first.
  for (const pieces of [...takes.values()].reverse()) {
    let last: TimelineElement | undefined;
    for (const piece of pieces) {
      if (isLeaving(piece)) {
        wholes.set(piece.id, piece);
        continue;
      }
      const newWords = last ? listNewWords(piece, last) : [];
      const begun = last && goesOn(piece, last, newWords) ? wholes.get(last.id) : undefined;
      const whole = begun ?? { ...piece };
      whole.duration = Math.max(whole.duration, elementEnd(piece) - whole.startTime);
      whole.endWithFilm = piece.endWithFilm;
      for (const { id } of begun ? [piece, ...newWords] : [piece]) wholes.set(id, whole);
      last = piece;
    }
  }

  /** Whether music is laid once more behind itself, and not each time on a shot of its own. */
  function isLaidAgain(next: AudioElement, last: AudioElement): boolean {
    const pause = next.startTime - elementEnd(last);
    if (!goesOver(last, next) || elementEnd(next) <= elementEnd(last)) return false;
    if (!isSong(last) && pause >= CARELESSNESS) return false;
    if (sourceKeyOf(next) !== sourceKeyOf(last) || takeOf(next) === takeOf(last)) return false;
    // Who cuts it off for a shot, or lets it end well before or behind that, and lays it there anew, has another chapter.
    const end = sounds.findLast(({ id }) => wholes.get(id) === wholes.get(last.id));
    const hold = isHeld(next) ? next.hold : undefined;
    const isBesideEnd = Math.abs(pause - (hold?.late ?? 0)) < CARELESSNESS / 2;
    if ((end?.trimEnd || !isBesideEnd) && beginsWithShot(next, hold, shots)) return false;
    const [shot, lastShot] = [findShot(next), findShot(last)];
    return !shot || !lastShot || shot === lastShot;
  }
  // What is left of a deleted shot only stands there until a new one comes.
  const isLeft = (sound: TimelineElement) => isHeld(sound) && (sound.hold?.late ?? 0) < 0;
  // Together they are one song, however short its rest is.
  const music = sortElements(
    [...new Set(wholes.values())].filter(isMusic).filter(sound => !isLeaving(sound) && !isLeft(sound)),
  );
  for (const next of music) {
    const last = music.find(other => isLaidAgain(next, other));
    const whole = last && wholes.get(last.id);
    if (!whole || !isSong({ ...whole, duration: elementEnd(next) - whole.startTime })) continue;
    whole.duration = Math.max(whole.duration, elementEnd(next) - whole.startTime);
    for (const [id, own] of wholes) if (own === next) wholes.set(id, whole);
  }
  return wholes;
}
