import { isSpokenCaption } from './captions';
import { elementEnd, isCroppableElement, type TimelineElement } from './elements';
import { type FrameRate, frameDuration } from './frames';
import type { MediaAsset } from './media';
import { elementHasSound, isElementMuted } from './sound';
import { type MediaTime, TICKS_PER_SECOND } from './time';
import { computeTracksDuration, mapTracks, type SceneTracks, type TimelineTrack } from './tracks';

/** A speech ends with a silence, and a title with the speech. What ends so soon after the last picture doesn't make a film end black. */
const SHORTEST_BLACK = 0.6 * TICKS_PER_SECOND;
/** Nor does a logo that was laid over it and snapped to something beside its edge. A longer film that lies there goes on. */
const OVERHANG = TICKS_PER_SECOND / 4;
const LONGEST_PAUSE = TICKS_PER_SECOND;

const pick = (tracks: readonly TimelineTrack[], isWanted: (element: TimelineElement) => boolean) =>
  tracks.map(track => ({ ...track, elements: track.elements.filter(isWanted) }));

/**
 * The cut without what is neither seen nor heard: a longer speech that was muted for a silent version doesn't make the
 * film end black. All of it where nothing would be left.
 */
export function withoutUnused(cut: SceneTracks, mediaAssets: readonly MediaAsset[]): SceneTracks {
  const film = mapTracks(cut, track => {
    function isUsed(element: TimelineElement): boolean {
      const isSound = element.type === 'audio';
      if (!(isSound || track.hidden || element.hidden)) return true;
      return !track.muted && !isElementMuted(element) && (isSound || elementHasSound(element, mediaAssets));
    }
    return { ...track, elements: track.elements.filter(isUsed) };
  });
  return computeTracksDuration(film) > 0 ? film : cut;
}

/** A recognised caption may last over the pause behind its words, but no film lasts for that. A longer one was drawn out by hand. */
function withoutLastPause(tracks: SceneTracks): SceneTracks {
  const overlay = pick(tracks.overlay, element => !isSpokenCaption(element));
  const end = computeTracksDuration({ ...tracks, overlay });
  const isBeyond = (element: TimelineElement) =>
    isSpokenCaption(element) && (element.startTime >= end || elementEnd(element) > end + LONGEST_PAUSE);
  return tracks.overlay.some(({ elements }) => elements.some(isBeyond)) ? tracks : { ...tracks, overlay };
}

/** The start of the last frame of a cut, which the end may cut short. */
export function lastFrameTime(cut: SceneTracks, fps: FrameRate): MediaTime {
  const tracks = withoutLastPause(cut);
  const length = frameDuration(fps);
  const all = computeTracksDuration(tracks);
  const filled = computeTracksDuration({ ...tracks, overlay: [], audio: [] });
  const isSeenAlone = (element: TimelineElement) =>
    isCroppableElement(element) || element.startTime >= filled;
  const seen = computeTracksDuration({ ...tracks, overlay: pick(tracks.overlay, isSeenAlone), audio: [] });
  const pictures = seen - filled < OVERHANG ? filled : seen;
  return Math.max(0, Math.ceil((all - pictures < SHORTEST_BLACK ? pictures : all) / length) - 1) * length;
}

/**
 * The start of the frame that the picture shows for a playhead. Clips seldom begin with a frame: a playhead on the edge
 * of one shows the first frame that it is seen in.
 */
export function shownFrameTime({
  time,
  tracks,
  fps,
}: {
  time: MediaTime;
  tracks: SceneTracks;
  fps: FrameRate;
}): MediaTime {
  const length = frameDuration(fps);
  return Math.min(Math.ceil(time / length) * length, lastFrameTime(tracks, fps));
}
