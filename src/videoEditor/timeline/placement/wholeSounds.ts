import { elementEnd, type Hold, sortElements, type TimelineElement } from '../../model/elements';
import { TICKS_PER_SECOND } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { groupTakes, isSamePlace, listRuns, type Place, placeOf, SLIVER, shotsOf, timeOf } from './holds';

/** The pause between two pieces of a sound may be so long. */
const LONGEST_BREATH = TICKS_PER_SECOND;

/** Whether a piece of a sound is heard just when it was before it was cut off. */
export const isInStep = (piece: TimelineElement, sound: TimelineElement) =>
  Math.abs(piece.startTime - timeOf(sound, piece.trimStart)) < SLIVER;

/** What holds a sound holds its pieces, too. */
export const holdOfPiece = (hold: Hold | undefined, piece: Place, whole: Place): Hold | undefined =>
  hold && piece.startTime !== whole.startTime
    ? { ...hold, lead: hold.lead - (piece.startTime - whole.startTime) }
    : hold;

/**
 * A sound that was cut still goes as one, also when a pause was cut out of it. Only pieces that were laid on different shots go
 * with those. Answers by the id of each piece the whole, with the id of the first one.
 */
export function findWholeSounds(tracks: SceneTracks): Map<string, TimelineElement> {
  const { main, audio } = tracks;
  const shots = listRuns(main.elements);
  const places = groupTakes(shotsOf(tracks), main.gaps ?? []);
  const isHeld = (piece: TimelineElement) =>
    piece.hold && isSamePlace(piece, placeOf(piece, piece.hold, places));

  function goesOn(piece: TimelineElement, last: TimelineElement): boolean {
    const pause = Math.abs(piece.startTime - elementEnd(last));
    if (pause > LONGEST_BREATH) return false;
    if (isHeld(piece) && isHeld(last)) return piece.hold?.take === last.hold?.take;
    if (isInStep(piece, last)) return true;
    // One that was moved belongs to what it is nearer to: the piece before it, or the beginning of a shot.
    return !shots.some(shot => Math.abs(piece.startTime - shot.startTime) <= Math.max(pause, SLIVER));
  }

  const wholes = new Map<string, TimelineElement>();
  for (const pieces of groupTakes(...audio.map(track => track.elements)).values()) {
    let last: TimelineElement | undefined;
    for (const piece of sortElements(pieces)) {
      const whole = (last && goesOn(piece, last) && wholes.get(last.id)) || { ...piece };
      whole.duration = Math.max(whole.duration, elementEnd(piece) - whole.startTime);
      wholes.set(piece.id, whole);
      last = piece;
    }
  }
  return wholes;
}
