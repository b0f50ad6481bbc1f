import { elementEnd, type Hold, sortElements, type TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import type { SceneTracks } from '../../model/tracks';
import { findHolds } from './findHolds';
import { groupTakes, takeOf } from './holds';
import { byId } from './mainTrack';
import { followOverCuts, isOverCuts } from './overCuts';
import { findWholeSounds, isInStep, isLongSpeech, LONGEST_BREATH } from './wholeSounds';

/** A piece of a speech that goes as one for now, and the shots on which it was laid. */
interface Apart {
  own: TimelineElement;
  laid: Hold['laid'];
}

/** The pieces of speeches that were only cut, or from which something was cut out. */
function listRows(speeches: readonly TimelineElement[]): TimelineElement[][] {
  const rows: TimelineElement[][] = [];
  for (const piece of [...groupTakes(speeches).values()].flatMap(pieces => sortElements([...pieces]))) {
    const row = rows.at(-1);
    const last = row?.at(-1);
    const goesOn =
      last &&
      takeOf(last) === takeOf(piece) &&
      last.trimStart < piece.trimStart &&
      (Math.abs(piece.startTime - elementEnd(last)) <= LONGEST_BREATH || isInStep(piece, last));
    if (row && goesOn) row.push(piece);
    else rows.push([piece]);
  }
  return rows;
}

/**
 * The sounds that go as one, and what everything lies on. The pieces of a speech go with their own shots as long as those of each stand
 * together. Once an edit parts them, that piece finds no room between the others: then all go as one, and remember their shots. Who cuts
 * the speech anew, or takes a piece away, does so for the shots that are under it now.
 */
export function findHeldSounds(
  { before, packed }: Record<'before' | 'packed', SceneTracks>,
  mediaAssets: readonly MediaAsset[],
  isLeaving: (sound: TimelineElement) => boolean,
) {
  const ownWholes = findWholeSounds(before, isLeaving);
  const ownHolds = findHolds(before, mediaAssets, isLeaving, ownWholes);
  const follow = followOverCuts(before.main, packed.main);
  const isParted = (piece: TimelineElement) => {
    const hold = ownHolds.get(piece.id);
    return hold !== undefined && isOverCuts(hold) && follow(piece, hold).isParted;
  };
  const sounds = byId(packed.audio.flatMap(({ elements }) => elements));
  const cutAnew = new Set(
    before.audio
      .flatMap(({ elements }) => elements)
      .filter(sound => isLeaving(sound) || sounds.get(sound.id)?.duration !== sound.duration)
      .map(({ id }) => ownWholes.get(id)),
  );
  const joined = new Map<TimelineElement, TimelineElement>();
  const remembering = new Set<TimelineElement>();
  for (const row of listRows([...new Set(ownWholes.values())].filter(isLongSpeech))) {
    const staying = row.filter(piece => !isLeaving(piece));
    const [first, last] = [staying[0], row.at(-1)];
    if (!first || !last || row.length === 1 || !row.some(isParted)) continue;
    const whole = { ...first, duration: elementEnd(last) - first.startTime };
    for (const piece of staying) joined.set(piece, whole);
    if (!row.some(piece => cutAnew.has(piece))) for (const piece of row) remembering.add(piece);
  }

  const apart = new Map<string, Apart>();
  if (joined.size === 0) return { wholes: ownWholes, holds: ownHolds, apart };
  for (const [id, own] of ownWholes) {
    const hold = remembering.has(own) && ownHolds.get(own.id);
    if (hold) apart.set(id, { own, laid: follow(own, hold).hold.laid });
  }
  const wholes = new Map([...ownWholes].map(([id, own]) => [id, joined.get(own) ?? own]));
  return { wholes, holds: findHolds(before, mediaAssets, isLeaving, wholes), apart };
}
