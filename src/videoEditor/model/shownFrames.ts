import { isSpokenCaption } from './captions';
import { elementEnd, type TimelineElement } from './elements';
import { type FrameRate, frameDuration } from './frames';
import { type MediaTime, TICKS_PER_SECOND } from './time';
import { computeTracksDuration, type SceneTracks } from './tracks';

/** A sound that ends so soon after the last picture, as a film's own often does, doesn't make the film end black. */
const SOUND_TAIL = TICKS_PER_SECOND / 8;
/** Nor does a title or a logo that was laid over it and snapped to something beside its edge. */
const OVERHANG = TICKS_PER_SECOND / 4;
const LONGEST_PAUSE = TICKS_PER_SECOND;

/** A recognised caption may last over the pause behind its words, but no film lasts for that. A longer one was drawn out by hand. */
function withoutLastPause(tracks: SceneTracks): SceneTracks {
  const overlay = tracks.overlay.map(track => ({
    ...track,
    elements: track.elements.filter(element => !isSpokenCaption(element)),
  }));
  const end = computeTracksDuration({ ...tracks, overlay });
  const isBeyond = (element: TimelineElement) =>
    isSpokenCaption(element) && (element.startTime >= end || elementEnd(element) > end + LONGEST_PAUSE);
  return tracks.overlay.some(({ elements }) => elements.some(isBeyond)) ? tracks : { ...tracks, overlay };
}

/** The start of the last frame of a cut, which the end may cut short. */
export function lastFrameTime(cut: SceneTracks, fps: FrameRate): MediaTime {
  const tracks = withoutLastPause(cut);
  const length = frameDuration(fps);
  const heard = computeTracksDuration({ ...tracks, overlay: [] });
  const seen = computeTracksDuration({ ...tracks, audio: [] });
  const filled = computeTracksDuration({ ...tracks, overlay: [], audio: [] });
  const pictures = seen - filled < OVERHANG ? filled : seen;
  return Math.max(0, Math.ceil((heard - pictures < SOUND_TAIL ? pictures : heard) / length) - 1) * length;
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
