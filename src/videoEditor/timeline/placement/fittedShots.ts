import { elementEnd, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import { mapTrackElements, type TimelineTrack } from '../../model/tracks';
import type { Edit } from './edit';
import {
  carrierOf,
  findFirstUnder,
  holdOn,
  isRightBehind,
  overlap,
  SLIVER,
  takeOf,
  withoutWait,
} from './holds';
import { startAt } from './mainTrack';
import { CARELESSNESS, holdOfPiece, isLongSpeech, NEAR } from './wholeSounds';

/** The only shot that an edit has drawn out, and its new end. */
function findDrawnOut({ before, packed }: Edit): { shot?: TimelineElement; newEnd: MediaTime } {
  const lengths = new Map(packed.main.elements.map(({ id, duration }) => [id, duration]));
  const [shot, ...others] = before.main.elements.filter(({ id, duration }) => lengths.get(id) !== duration);
  const newEnd = shot ? shot.startTime + (lengths.get(shot.id) ?? 0) : 0;
  const isDrawnOut = shot && newEnd > elementEnd(shot);
  const isOnly = others.length === 0 && lengths.size === before.main.elements.length;
  return { shot: isDrawnOut && isOnly ? shot : undefined, newEnd };
}

/**
 * Who draws out a shot fits it to the speeches on it. What begins right behind one of them was laid there on purpose, and stays; what only
 * came near the end of the shot goes with its own, the next one. Speeches behind these that were laid to no shot only make way where the
 * drawn out one comes to reach over them, and those to whose end it is drawn out are on it, too. Answers by their ids how far they move at
 * most.
 */
export function followFittedShot(
  edit: Edit,
  isStaying: (sound: TimelineElement) => boolean,
): Map<string, MediaTime> {
  const { shot, newEnd } = findDrawnOut(edit);
  if (!shot) return new Map();
  const end = elementEnd(shot);
  const { elements: shots } = edit.before.main;
  const voices = edit.staying.filter(isLongSpeech);
  /** A song may sound like speech, too. It lies under whole others. */
  const isSong = (voice: TimelineElement) =>
    voices.some(
      other =>
        other.duration < voice.duration &&
        overlap(other, voice) > other.duration - SLIVER &&
        isStaying(other),
    );
  const speeches = voices.filter(voice => !isSong(voice));

  const isLaidBehind = (speech: TimelineElement) =>
    speeches.some(other => other.startTime < end && isStaying(other) && isRightBehind(speech, other));
  /** Whether the shot to which a speech would belong by its length has another one. */
  const isBesideOther = (speech: TimelineElement) =>
    speeches.some(
      other =>
        other !== speech && edit.holdsBefore.get(other.id)?.take === edit.holdsBefore.get(speech.id)?.take,
    );
  const heardOver = speeches.filter(speech => speech.startTime < end && end < elementEnd(speech));
  const own = heardOver.find(isStaying);
  const first =
    own ?? heardOver.find(speech => speech.startTime < end - CARELESSNESS || isLaidBehind(speech));
  if (!first) return new Map();

  /** A narration goes on over the cuts. Where none of the later speeches does so at a shot, those on it are its own. */
  const hasOwn = (other: TimelineElement) =>
    speeches.every(speech => {
      const heard = overlap(speech, other);
      return speech.startTime < end || heard < SLIVER || heard > speech.duration - SLIVER;
    });
  function isOfLaterShot(speech: TimelineElement, last: TimelineElement): boolean {
    const home = withoutWait(speech, edit.holdsBefore.get(speech.id));
    const isBehindPause = speech.startTime - elementEnd(last) > SLIVER;
    // Behind a pause, the first one may have been laid to its shot a little late, and so may one that waits. Others only come to be near one.
    const isLate = (last === first && isBehindPause) || home !== speech;
    const isLaidToShot = shots.some(({ startTime }) => {
      const lead = home.startTime - startTime;
      return lead > -SLIVER && lead < SLIVER + (isLate ? CARELESSNESS : 0);
    });
    if (isLaidToShot) return true;
    const under = findFirstUnder(shots, home);
    if (!under) return false;
    // The first one may lie within a shot by chance, unless the drawn out one reaches it behind a pause.
    const isApart =
      last === first ? isBehindPause && newEnd > speech.startTime + SLIVER : under.startTime > end;
    return isApart && hasOwn(under);
  }
  const row = [first];
  const findNext = (last: TimelineElement) =>
    speeches.find(speech => {
      const pause = speech.startTime - elementEnd(last);
      const isBehind = speech.startTime > last.startTime && pause > -SLIVER;
      return isBehind && pause < CARELESSNESS && !isOfLaterShot(speech, last);
    });
  for (let next = findNext(first); next; next = findNext(next)) row.push(next);

  /** Also to the end of a sentence that was cut off the others, and still goes with them. */
  const isFittedTo = (speech: TimelineElement) =>
    [...edit.wholes].some(([id, whole]) => {
      const rest = newEnd - elementEnd(edit.elementsBefore.get(id) ?? whole);
      return whole === speech && rest > -SLIVER && rest < CARELESSNESS / 2;
    });
  const isOnShot = own || (isLaidBehind(first) && isBesideOther(first));
  const lastOnShot = Math.max(row.findLastIndex(isFittedTo), isOnShot ? 0 : -1);
  if (lastOnShot < 0) return new Map();
  const most = Math.max(0, newEnd - (row[lastOnShot + 1]?.startTime ?? newEnd));
  const mostMoved = new Map(row.map(({ id }, index) => [id, index > lastOnShot ? most : 0]));
  // One that waits for another speech on its own shot still does so.
  if (own) mostMoved.delete(own.id);
  return mostMoved;
}

/**
 * Who fits a shot to a speech over it lays that to it, also where it lay on no shot until then, or by chance on one that has other speeches.
 * While one waits for a new shot in the place of a deleted one, those behind it aren't at their places.
 */
export function holdOnFittedShot(edit: Edit, audio: TimelineTrack[]): TimelineTrack[] {
  const { packed, holds, wholes, elementsBefore, gaps, takes } = edit;
  const fitted = packed.main.elements.filter(
    ({ id, duration }) => duration !== (elementsBefore.get(id)?.duration ?? duration),
  );
  const speeches = audio.flatMap(({ elements }) => elements.filter(isLongSpeech));
  const isForNewShot = ({ id }: TimelineElement) => {
    const hold = holds.get(id);
    return hold && gaps.some(gap => gap === carrierOf(hold, takes[1]));
  };
  if (fitted.length === 0 || speeches.some(isForNewShot)) return audio;

  function holdOnFitted(sound: TimelineElement): TimelineElement {
    const [whole, soundBefore] = [wholes.get(sound.id), elementsBefore.get(sound.id)];
    if (!whole || !soundBefore || !isLongSpeech(whole)) return sound;
    const now = startAt(whole, whole.startTime + sound.startTime - soundBefore.startTime);
    const shot = fitted.find(
      ({ startTime, duration }) =>
        Math.abs(startTime - now.startTime) < NEAR && Math.abs(startTime + duration - elementEnd(now)) < NEAR,
    );
    const take = holds.get(sound.id)?.take;
    const isBeside = ({ id }: TimelineElement) => holds.get(id)?.take === take && wholes.get(id) !== whole;
    if (!shot || takeOf(shot) === take || (take && !speeches.some(isBeside))) return sound;
    const hold = holdOfPiece(holdOn(now, { ...shot, clips: [shot] }), sound, now);
    holds.set(sound.id, hold);
    return { ...sound, hold };
  }
  return audio.map(track => mapTrackElements(track, holdOnFitted));
}
