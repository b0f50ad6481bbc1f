import { isSpokenCaption, passesOn } from '../../model/captions';
import type { TimelineElement } from '../../model/elements';
import { listElements, type TimelineTrack } from '../../model/tracks';
import { findTransitionOnSeam } from '../transitions/seams';
import { joinMoved, passOnTransitions } from '../transitions/trackTransitions';
import type { Away } from './away';
import type { Edit } from './edit';
import { takeOf } from './holds';

/** The places of deleted shots that are kept: those on which something still lies. */
function listHeldGaps(edit: Edit, tracks: readonly TimelineTrack[], away: Away): TimelineElement[] {
  const { before, after, holds, writtenFor, linkageEnabled } = edit;
  const lying = linkageEnabled ? tracks.flatMap(({ elements }) => elements) : [];
  const waiting = lying.filter(element => !isSpokenCaption(element) && !writtenFor.has(element.id));
  const held = new Set([
    ...waiting.map(({ id, hold }) => (holds.get(id) ?? hold)?.take),
    ...away.flatMap(({ element }) => (passesOn(element) ? element.hold?.take : [])),
  ]);
  // Who deletes shots together with what lies on them, if only their song, has exchanged none of them.
  const stillThere = new Set(listElements(after).map(({ elementId }) => elementId));
  const isEmptied = [...before.overlay, ...before.audio].some(({ elements }) =>
    elements.some(({ id }) => !stillThere.has(id)),
  );
  const isAwaited = ({ id }: TimelineElement) => linkageEnabled && edit.newGaps.has(id) && !isEmptied;
  return edit.gaps.filter(gap => isAwaited(gap) || held.has(takeOf(gap)));
}

/** The transitions go on to shots that have come to the place of others, or were moved beside each other. */
function keepTransitions({ before, heirs }: Edit, main: TimelineTrack): TimelineTrack {
  const isSeam = (leftElementId: string, rightElementId: string) =>
    findTransitionOnSeam({ track: main, leftElementId, rightElementId }) !== null;
  // Who had a transition with the deleted shot was laid beside it, and not for its place.
  const successors = [...heirs].filter(([id, heir]) => !isSeam(id, heir.id) && !isSeam(heir.id, id));
  const passedOn = passOnTransitions(main, main.transitions ?? [], new Map(successors));
  const known = new Set(before.main.elements.map(({ id }) => id));
  const isOnlyMoved = known.size === main.elements.length && main.elements.every(({ id }) => known.has(id));
  return isOnlyMoved ? joinMoved(before.main, passedOn) : passedOn;
}

/** The main track with what it keeps for later edits: places of deleted shots, the shots that came last, and what is away. */
export function keepOnMain(edit: Edit, others: readonly TimelineTrack[], away: Away): TimelineTrack {
  const { main } = edit.packed;
  const kept = { away, gaps: listHeldGaps(edit, others, away), latest: edit.latest };
  const isEmpty = [...Object.values(kept), main.away, main.gaps, main.latest].every(list => !list?.length);
  return keepTransitions(edit, isEmpty ? main : { ...main, ...kept });
}
