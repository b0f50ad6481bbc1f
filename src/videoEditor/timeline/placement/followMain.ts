import { isSpokenCaption } from '../../model/captions';
import type { TimelineElement } from '../../model/elements';
import type { MediaTime } from '../../model/time';
import type { SceneTracks, TimelineTrack } from '../../model/tracks';
import { findCarrier, type Hold, holdsOn, isShown, spanOf, startOn, touches } from './carriers';
import { followSpeech, traceMainClips } from './speech';
import { cutAlike, traceClips } from './stretches';

const byId = (elements: readonly TimelineElement[]) =>
  new Map(elements.map(element => [element.id, element]));

const startAt = (element: TimelineElement, startTime: MediaTime) =>
  startTime === element.startTime ? element : { ...element, startTime };

/** Elements that an edit moves or makes together with main clips are packed along with them. */
export function followBlock(before: TimelineTrack, edited: TimelineTrack, packed: TimelineTrack) {
  const [clipsBefore, packedClips] = [byId(before.elements), byId(packed.elements)];
  const moved = edited.elements.filter(({ id, startTime }) => clipsBefore.get(id)?.startTime !== startTime);
  return (element: TimelineElement) => {
    const clip = findCarrier(moved, element) ?? moved[0];
    const by = clip ? (packedClips.get(clip.id)?.startTime ?? clip.startTime) - clip.startTime : 0;
    return startAt(element, Math.max(0, element.startTime + by));
  };
}

/**
 * Lets elements outside the edit follow the main clips. A spoken caption stays on its words, and goes with them.
 * With linkage, another element stays on the one clip that carries it; on several clips or none it keeps its time.
 */
export function followMain(
  before: SceneTracks,
  after: Pick<SceneTracks, 'main' | 'overlay'>,
  linkageEnabled: boolean,
) {
  const traceMain = traceMainClips(before, after);
  const clipsBefore = byId(before.main.elements);
  const clipsNow = byId([after.main, ...after.overlay].flatMap(track => track.elements));
  const known = holdsOn(after.main, before.main);
  const holds = new Map<TimelineElement, Hold>();

  function findHold(element: TimelineElement): Hold {
    const { elements } = before.main;
    const carriers = [findCarrier(elements, element) ?? []].flat();
    const isSpoken = isSpokenCaption(element);
    const clips = isSpoken ? elements.filter(clip => touches(clip, element)) : carriers;
    const hold = known.get(element);
    // A caption's hold lasts. Another ends when its element lies on other clips, unless its clip may be coming back.
    const isHeld = ({ id }: TimelineElement) => {
      const clip = clipsBefore.get(id);
      const isTrimmed = clip?.duration !== clipsNow.get(id)?.duration;
      return clip && (isTrimmed || touches(clip, element));
    };
    return hold && (isSpoken || hold.clips.every(isHeld)) ? hold : { element, main: before.main, clips };
  }

  const stretchesOf = (clips: readonly TimelineElement[], trace: typeof traceMain) =>
    clips.flatMap(clip => trace(spanOf(clip)).flatMap(part => (part.clip === clip ? part.kept : [])));

  /** The pieces of each clip that this edit has split. Later edits can't tell them from other clips. */
  const split = new Map(
    before.main.elements.flatMap(clip => {
      const pieces = stretchesOf([clip], traceMain).map(piece => piece.clip);
      return pieces.some(({ id }) => id !== clip.id) ? [[clip.id, pieces] as const] : [];
    }),
  );

  /** Tells what has become of a hold's clips since it began. */
  const traceHold = ({ clips }: Hold) =>
    traceClips(
      clips,
      clips.flatMap(({ id }) => clipsNow.get(id) ?? []),
    );

  /** Remembers a hold for the next edit, unless its clips have gone. */
  function keepHold(element: TimelineElement, hold: Hold): void {
    if (hold.clips.length === 0 || hold.clips.some(({ id }) => clipsNow.has(id))) holds.set(element, hold);
  }

  function followWords(element: TimelineElement, track: TimelineTrack): readonly TimelineElement[] {
    const found = findHold(element);
    const cutClip = (clip: TimelineElement) => cutAlike(clip, split.get(clip.id) ?? [clip]);
    const hold = { ...found, clips: found.clips.flatMap(cutClip) };
    const parts = traceHold(hold)(spanOf(hold.element));
    if (parts.length === 0) return [element];
    const [caption] = followSpeech(hold.element, parts);
    keepHold(caption ?? element, { ...hold, goneFrom: caption ? undefined : track });
    return caption ? [caption] : [];
  }

  /** An element beside the film belongs to a clip that is put under it, but to none that is only pushed there. */
  function isGivenClip(element: TimelineElement): boolean {
    const clip = findCarrier(after.main.elements, element);
    return (
      clip !== undefined &&
      !clipsBefore.has(clip.id) &&
      !before.main.elements.some(other => touches(other, element))
    );
  }

  function followClip(element: TimelineElement): TimelineElement {
    if (!linkageEnabled) return element;
    const hold = findHold(element);
    const isSplit = hold.clips.some(({ id }) => split.has(id));
    const stretches = isSplit ? [] : stretchesOf(hold.clips, traceHold(hold));
    const clips = hold.clips
      .flatMap(({ id }) => clipsBefore.get(id) ?? [])
      .filter(clip => touches(clip, element));
    const followed = startAt(
      element,
      isShown(hold, stretches)
        ? startOn(hold, stretches, after.main)
        : startOn({ element, main: before.main, clips }, stretchesOf(clips, traceMain), after.main),
    );
    if (!isSplit && !isGivenClip(element)) keepHold(followed, hold);
    return followed;
  }

  return {
    holds,
    follow: (element: TimelineElement, track: TimelineTrack) =>
      isSpokenCaption(element) ? followWords(element, track) : [followClip(element)],
    isGone: (element: TimelineElement) => known.get(element)?.goneFrom !== undefined,
    /** Adds the captions that have gone with their words, to see which of them are back. */
    addGone(tracks: TimelineTrack[]): TimelineTrack[] {
      const gone = [...known].flatMap(([caption, hold]) =>
        hold.goneFrom ? { caption, goneFrom: hold.goneFrom } : [],
      );
      const goneIds = new Set(gone.map(({ caption }) => caption.id));
      // A track comes back only if it went since all on it had gone. Any other was deleted by hand.
      const lost = gone.filter(
        ({ goneFrom }) =>
          tracks.every(({ id }) => id !== goneFrom.id) &&
          goneFrom.elements.every(({ id }) => goneIds.has(id)),
      );
      const emptied = new Map(lost.map(({ goneFrom }) => [goneFrom.id, { ...goneFrom, elements: [] }]));
      return [...emptied.values(), ...tracks].map(track => {
        const back = gone.flatMap(({ caption, goneFrom }) => (goneFrom.id === track.id ? caption : []));
        return back.length > 0 ? { ...track, elements: [...track.elements, ...back] } : track;
      });
    },
  };
}
