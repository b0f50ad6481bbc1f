import { elementEnd, type Hold, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { findFirstUnder, overlap, SLIVER, withoutWait } from './holds';
import { isSpeech } from './speakers';
import { CARELESSNESS, SHORTEST_SPEECH } from './wholeSounds';

/**
 * Who draws out a shot beyond whose end a speech is heard fits it to that. Speeches that were laid behind that one, and to no shot,
 * only make way where the shot comes to reach over them. Who draws it out just to the end of one of them fits it to all until that.
 * Answers by their ids how far they move at most.
 */
export function followFittedShot(
  before: TimelineTrack,
  after: TimelineTrack,
  sounds: readonly TimelineElement[],
  holds: ReadonlyMap<string, Hold | undefined>,
  isStaying: (sound: TimelineElement) => boolean,
): Map<string, MediaTime> {
  const lengths = new Map(after.elements.map(({ id, duration }) => [id, duration]));
  const [shot, ...others] = before.elements.filter(({ id, duration }) => lengths.get(id) !== duration);
  const newEnd = shot ? shot.startTime + (lengths.get(shot.id) ?? 0) : 0;
  if (!shot || others.length > 0 || newEnd <= elementEnd(shot) || lengths.size !== before.elements.length)
    return new Map();

  const end = elementEnd(shot);
  const speeches = sounds.filter(
    sound => sound.type === 'audio' && sound.duration >= SHORTEST_SPEECH && isSpeech(sound) !== false,
  );
  const later = speeches.filter(({ startTime }) => startTime >= end);
  /** A narration goes on over the cuts. Where none of the later speeches does so at a shot, those on it are its own. */
  const hasOwn = (other: TimelineElement) =>
    later.every(speech => {
      const heard = overlap(speech, other);
      return heard < SLIVER || heard > speech.duration - SLIVER;
    });
  const followers: TimelineElement[] = [];
  function isBehind(speech: TimelineElement, lastEnd: MediaTime): boolean {
    const pause = speech.startTime - lastEnd;
    const hold = holds.get(speech.id);
    if (isWithin && (pause > SLIVER || hold?.late !== undefined)) return false;
    const home = withoutWait(speech, hold);
    const isWaiting = home !== speech;
    // Behind a pause, the first one may have been laid to its shot a little late. Others only come to be near one.
    const isLate = isWaiting || (followers.length === 0 && pause > SLIVER);
    const isLaidToShot = before.elements.some(({ startTime }) => {
      const lead = home.startTime - startTime;
      return lead > -(isWaiting ? CARELESSNESS : SLIVER) && lead < SLIVER + (isLate ? CARELESSNESS : 0);
    });
    // The first one may lie within a shot by chance, and makes way until the next one begins, unless the drawn out shot reaches it behind
    // a pause. Others on later shots keep their distance to these.
    const under = findFirstUnder(before.elements, home);
    const isApart =
      followers.length > 0
        ? under && under.startTime > end
        : pause > SLIVER && newEnd > speech.startTime + SLIVER;
    const isOwn = isApart && under && hasOwn(under);
    return pause > -SLIVER && pause < CARELESSNESS && !isLaidToShot && !isOwn;
  }
  const heardOver = speeches.filter(speech => speech.startTime < end && end < elementEnd(speech));
  const first =
    heardOver.find(isStaying) ?? heardOver.find(({ startTime }) => startTime < end - CARELESSNESS);
  /** One that lies mostly on the next shot only stays where the drawn out one is fitted to it, or to one behind it. */
  const goesAway = first && !isStaying(first);
  // Where that was laid within its shot, which is only shorter now, others have come near it with their own shots. What a hand has laid
  // right behind it since has never waited.
  const isWithin = first && !goesAway && (holds.get(first.id)?.tail ?? 0) < SLIVER;
  let last = first;
  while (last) {
    const lastEnd = elementEnd(last);
    last = speeches.find(speech => isBehind(speech, lastEnd));
    if (last) followers.push(last);
  }
  if (goesAway) followers.unshift(first);
  const lastFitted = followers.findLastIndex(speech => {
    const rest = newEnd - elementEnd(speech);
    return rest > -SLIVER && rest < CARELESSNESS / 2;
  });
  if (goesAway && lastFitted < 0) return new Map();
  const most = Math.max(0, newEnd - (followers[lastFitted + 1]?.startTime ?? newEnd));
  return new Map(followers.map(({ id }, index) => [id, index > lastFitted ? most : 0]));
}
