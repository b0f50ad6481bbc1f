import { isSpokenCaption } from '../../model/captions';
import { elementEnd, isAudibleElement, type TimelineElement } from '../../model/elements';
import { TICKS_PER_SECOND } from '../../model/time';
import { carrierOf, groupTakes, type HeldPlace, type Takes } from './holds';
import { isOverCuts } from './overCuts';
import { NEAR } from './wholeSounds';

/** Nobody reads a title that is there for less. */
const READABLE = TICKS_PER_SECOND / 4;

/** Whether an element is there for the pictures under it, as a title, a logo or an effect is. A film plays for its own length. */
export const isTitle = (element: TimelineElement) => !isAudibleElement(element) && !isSpokenCaption(element);

/** The pieces of each shot, and of those of which none is left, their places. */
export const groupLasting = (
  shots: readonly TimelineElement[],
  gaps: readonly TimelineElement[] = [],
): Takes => new Map([...groupTakes(gaps), ...groupTakes(shots)]);

/**
 * A title at its place, in the length that it has there. One that doesn't reach beyond its shot ends with that also once it is trimmed: it
 * would lie over what the next one has there. It goes on where another shot was put into its own, but not where the rest of that was moved
 * elsewhere: then more than the title's own length lies between. Where nothing would be left to read, it is whole.
 */
export function endWithShot(place: HeldPlace, takes: Takes): HeldPlace {
  const { startTime, hold } = place;
  const first = carrierOf(hold, takes);
  if (!first || isOverCuts(hold) || hold.late) return { ...place, duration: hold.length };
  const latest = elementEnd(first) + hold.length;
  const pieces = (takes.get(hold.take) ?? []).filter(
    piece => piece.startTime >= first.startTime && piece.startTime <= latest,
  );
  const room = pieces.reduce((sum, { duration }) => sum + duration, first.startTime - startTime);
  const beyond = hold.length - room;
  if (hold.tail >= NEAR) {
    // Once its shot is drawn out to its end, it doesn't reach beyond that any more.
    const holdNow = beyond < NEAR ? { ...hold, tail: Math.max(0, beyond) } : hold;
    return { ...place, duration: hold.length, hold: holdNow };
  }
  const isShorter = beyond > hold.tail + 2 && room > READABLE;
  return { ...place, duration: isShorter ? room : hold.length };
}
