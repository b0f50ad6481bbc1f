import type { Hold, TimelineElement } from '../../model/elements';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { TimelineTrack } from '../../model/tracks';
import {
  carrierOf,
  endOf,
  findFirstUnder,
  groupTakes,
  holdOn,
  listRuns,
  overlap,
  SLIVER,
  takeOf,
} from './holds';
import { CARELESSNESS } from './wholeSounds';

/** On a single shot, only a longer one is surely none. */
export const LONGEST_EFFECT = 30 * TICKS_PER_SECOND;

/** Whether an element lies on several shots, and not on one for most of its length. */
export const isOverCuts = (hold: Hold | undefined) =>
  hold !== undefined && (hold.take === undefined || hold.laid !== undefined || hold.tail * 2 >= hold.length);

/** Whether a sound may be that of a single shot, as rain is. */
export const isNoise = ({ duration }: TimelineElement, hold: Hold | undefined) =>
  hold !== undefined && !isOverCuts(hold) && duration < LONGEST_EFFECT;

/** Less of a shot, or of what lies on it, was only touched. */
export const SHARE = 0.4;
export const WHOLE = 0.9;
/** The part of a film over which lies what belongs to all of it. */
export const MOST = 2 / 3;

/** The shots in their order, and the places that deleted ones have left before others. */
const listPlaces = ({ elements, gaps = [] }: TimelineTrack) =>
  [...gaps, ...elements].sort((a, b) => a.startTime - b.startTime);

/** Tells which shots are well under an element. What tells of most of a film tells of all shots under which it is heard for long. */
function findsUnder(shots: readonly TimelineElement[]) {
  const filmEnd = endOf(shots);
  return (shot: TimelineElement, element: TimelineElement) => {
    const share = SHARE * Math.min(shot.duration, element.duration);
    return (
      overlap(shot, element) > (element.duration > filmEnd * MOST ? Math.min(share, CARELESSNESS) : share)
    );
  };
}

/** What was copied with a film belongs to that, also where it begins a little before it. */
function withoutFilmBefore(shots: readonly TimelineElement[], { filmCopy }: TimelineElement) {
  const first = filmCopy ? shots.findIndex(shot => shot.filmCopy === filmCopy) : 0;
  return shots.slice(Math.max(0, first));
}

/** Tells the shots on which an element lies, when one of them is wholly under it and isn't its only one. */
export function findsLaid(shots: readonly TimelineElement[]) {
  const isUnder = findsUnder(shots);
  return (element: TimelineElement): Hold['laid'] => {
    const all = shots.filter(shot => isUnder(shot, element)).sort((a, b) => a.startTime - b.startTime);
    const under = withoutFilmBefore(all, element);
    const [first] = under;
    return first && under.some(shot => shot !== first && overlap(shot, element) > shot.duration * WHOLE)
      ? { shots: under.map(({ id }) => id), lead: element.startTime - first.startTime }
      : undefined;
  };
}

/**
 * What lies on several shots goes with them as long as they stand together, in whatever order. Its hold remembers them when they are
 * parted: whoever wants them elsewhere often drags them one by one.
 */
export function followOverCuts(before: TimelineTrack, after: TimelineTrack) {
  const [shotsBefore, shots] = [listPlaces(before), listPlaces(after)];
  const takesBefore = groupTakes(shotsBefore);
  const known = new Set(shotsBefore.map(({ id }) => id));
  const isNew = ({ id }: TimelineElement) => !known.has(id);
  const [wasUnder, isUnder] = [findsUnder(before.elements), findsUnder(after.elements)];
  const filmEnd = endOf(after.elements);
  const runs = listRuns(after.elements);
  const gaps = new Set(after.gaps);
  /** Whether no other shot has come to the place of a deleted one. */
  const isOpen = (gap: TimelineElement) =>
    !after.elements.some(shot => isNew(shot) && shot.startTime === gap.startTime);

  /** Where an element comes to be with its shots, and those with new ones between them. Nowhere when others have come there. */
  function follow(element: TimelineElement, own: readonly TimelineElement[], lead: MediaTime) {
    const [ids, takes] = [new Set(own.map(({ id }) => id)), new Set(own.map(takeOf))];
    const isOwn = (shot: TimelineElement) => ids.has(shot.id) || (isNew(shot) && takes.has(takeOf(shot)));
    const all = shots.slice(shots.findIndex(isOwn), shots.findLastIndex(isOwn) + 1);
    const [[first], [firstNow]] = [own, all];
    if (!first || !firstNow || !all.every(shot => isOwn(shot) || isNew(shot) || gaps.has(shot)))
      return undefined;
    // Without the magnet, one that is trimmed begins elsewhere, and what was on it still plays at its time. So does what lay on shots
    // that are all deleted with others, as long as their place tells the distances.
    const isTrimmed =
      (!gaps.has(firstNow) || all.every(shot => gaps.has(shot))) &&
      takeOf(firstNow) === takeOf(first) &&
      firstNow.duration !== first.duration &&
      Math.abs(first.startTime + lead - element.startTime) <= 2;
    const startTime = isTrimmed ? element.startTime : Math.max(0, firstNow.startTime + lead);
    return { placed: { ...element, startTime }, all };
  }

  /**
   * Of shots that are parted, it goes with the one on which it begins. Only what tells of more than two stays, where it would last
   * longer than the film.
   */
  function followFirst(element: TimelineElement, under: TimelineElement[], own: TimelineElement[]) {
    // The place of one that was deleted while they were parted may be forgotten.
    const first = under.find(shot => own.includes(shot) || !before.gaps?.includes(shot));
    const firstNow = first && own.includes(first) && shots.find(({ id }) => id === first.id);
    const startTime = firstNow ? element.startTime + firstNow.startTime - first.startTime : element.startTime;
    const hasRoom = own.length < 3 || startTime + element.duration < filmEnd + CARELESSNESS;
    return { placed: hasRoom ? { ...element, startTime: Math.max(0, startTime) } : element };
  }

  /** Where an element is now, what it lies on there, and whether its shots are parted. */
  return (element: TimelineElement, hold: Hold): { startTime: MediaTime; hold: Hold; isParted: boolean } => {
    const carrier = carrierOf(hold, takesBefore);
    const allUnder = shotsBefore.filter(shot =>
      before.gaps?.includes(shot) ? shot === carrier : wasUnder(shot, element),
    );
    const under = withoutFilmBefore(allUnder, element);
    const leadUnder = element.startTime - (under[0]?.startTime ?? 0);
    const laid = shotsBefore.filter(({ id }) => hold.laid?.shots.includes(id));
    const isKnown = hold.laid && laid.length === hold.laid.shots.length;
    const [own, lead] = isKnown ? [laid, hold.laid?.lead ?? 0] : [under, leadUnder];

    const found = follow(element, own, lead);
    const together = found ?? follow(element, under, leadUnder);
    const isParted = !found && own.filter(shot => !before.gaps?.includes(shot)).length > 1;
    const { placed } = together ?? followFirst(element, under, own);
    // What it begins over, before its own shots, isn't one of these. While they are parted, a deleted one without a successor is
    // forgotten: its place goes, too.
    const lying = found
      ? withoutFilmBefore(
          shots
            .slice(shots.findIndex(shot => found.all.includes(shot)))
            .filter(shot =>
              gaps.has(shot)
                ? isOpen(shot) && found.all.includes(shot)
                : isUnder(shot, placed) || (found.all.includes(shot) && overlap(shot, placed) > SLIVER),
            ),
          element,
        )
      : own.filter(shot => !before.gaps?.includes(shot) || !isOpen(shot));
    // Parted from one that was dragged away, it begins with the first of the others, or with who comes to the place of that.
    const first = found
      ? lying[0]
      : (together?.all.find(shot => !gaps.has(shot) || isOpen(shot)) ??
        findFirstUnder(after.elements, placed));
    const run = runs.find(({ clips }) => clips.some(clip => clip === first));
    const holdNow = first && holdOn(placed, run ?? { ...first, clips: [first] });
    if (!holdNow) return { startTime: placed.startTime, hold, isParted };
    // It is told from the first of its shots. Once that is forgotten, from the next one.
    const [firstOwn = first] = own;
    const [next = firstOwn] = lying;
    const newLead = found ? placed.startTime - first.startTime : lead - (next.startTime - firstOwn.startTime);
    return {
      startTime: placed.startTime,
      isParted,
      hold: { ...holdNow, late: hold.late, laid: { shots: lying.map(({ id }) => id), lead: newLead } },
    };
  };
}
