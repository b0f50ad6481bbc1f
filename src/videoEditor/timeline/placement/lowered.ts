import type { Hold, TimelineElement } from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { mapTracks, type SceneTracks } from '../../model/tracks';
import { findHolds } from './findHolds';
import { findFirstUnder, holdOn, listRuns, withoutWait } from './holds';

/**
 * What was pasted above the film together with a shot, and lies on that, goes with it when a hand takes it down into the film. Answers,
 * by the ids of these things, what holds them.
 */
export function holdOnLowered(
  before: SceneTracks,
  { main }: SceneTracks,
  mediaAssets: readonly MediaAsset[],
): Map<string, Hold | undefined> {
  const ids = new Set(main.elements.map(({ id }) => id));
  const above = before.overlay.flatMap(({ elements }) => elements);
  const shots = above.filter(({ id, pastedWith }) => pastedWith && ids.has(id));
  if (shots.length === 0) return new Map();
  const pasted = new Set(shots.map(({ pastedWith }) => pastedWith));
  const runs = listRuns(shots);
  /** A speech that waits for another one may no longer lie on its shot. All else is asked anew. */
  function findWaiting(element: TimelineElement): Hold | undefined {
    const late = element.hold?.late;
    const home = withoutWait(element, element.hold);
    const run = late && findFirstUnder(runs, home);
    const hold = run && holdOn(home, run);
    return hold ? { ...hold, late } : undefined;
  }
  // They are asked as a film of their own: who speaks in the one below says none of their captions.
  const film = mapTracks(before, track => ({
    ...track,
    elements: track.elements.flatMap(element =>
      pasted.has(element.pastedWith) && !ids.has(element.id)
        ? { ...element, hold: findWaiting(element) }
        : [],
    ),
  }));
  const holds = findHolds({ ...film, main: { ...film.main, elements: shots } }, mediaAssets);
  return new Map([...holds].filter(([, hold]) => hold?.take));
}
