import { elementEnd, type TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import { SLIVER } from './holds';
import { isSpeech } from './speakers';
import { CARELESSNESS, SHORTEST_SPEECH } from './wholeSounds';

/**
 * Who draws out a shot whose own speech is heard beyond its end fits it to that. Speeches that were laid right behind that one, and to
 * no shot, only make way for what the shot is longer. Answers by their ids how far they move at most.
 */
export function followFittedShot(
  before: TimelineTrack,
  after: TimelineTrack,
  sounds: readonly TimelineElement[],
): Map<string, MediaTime> {
  const moves = new Map<string, MediaTime>();
  const lengths = new Map(after.elements.map(({ id, duration }) => [id, duration]));
  const [shot, ...others] = before.elements.filter(({ id, duration }) => lengths.get(id) !== duration);
  const by = shot ? (lengths.get(shot.id) ?? 0) - shot.duration : 0;
  if (!shot || others.length > 0 || by <= 0 || lengths.size !== before.elements.length) return moves;

  const end = elementEnd(shot);
  const speeches = sounds.filter(
    sound => sound.type === 'audio' && sound.duration >= SHORTEST_SPEECH && isSpeech(sound) !== false,
  );
  const isLaidToShot = ({ startTime }: TimelineElement) =>
    before.elements.some(other => Math.abs(other.startTime - startTime) < SLIVER);
  let last = speeches.find(
    speech => Math.abs(speech.startTime - shot.startTime) < CARELESSNESS && end < elementEnd(speech),
  );
  const move = last && Math.max(0, by - (elementEnd(last) - end));
  while (last && move !== undefined) {
    const lastEnd = elementEnd(last);
    last = speeches.find(
      speech => Math.abs(speech.startTime - lastEnd) < SLIVER && !speech.hold?.late && !isLaidToShot(speech),
    );
    if (last) moves.set(last.id, move);
  }
  return moves;
}
