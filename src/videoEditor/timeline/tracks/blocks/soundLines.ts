import { type FrameRate, snapTimeToFrame } from '../../../model/frames';
import { clamp, roundToStep } from '../../../model/numbers';
import { VOLUME_DB_MAX, VOLUME_DB_MIN } from '../../../model/sound';
import type { MediaTime } from '../../../model/time';

// Shares of the block's height. The few decibels around unity get most of the room.
// The line rests on top of the waveform: the middle of a block is where one takes it to move it.
const [TOP, UNITY, BOTTOM] = [8, 40, 94];

export function volumeDbToLinePercent(db: number): number {
  const [limit, edge] = db > 0 ? [VOLUME_DB_MAX, TOP] : [VOLUME_DB_MIN, BOTTOM];
  return UNITY + (edge - UNITY) * Math.sqrt(clamp(db / limit, 0, 1));
}

export function volumeDbFromLinePercent(percent: number): number {
  const [limit, edge] = percent < UNITY ? [VOLUME_DB_MAX, TOP] : [VOLUME_DB_MIN, BOTTOM];
  return roundToStep(limit * Math.min(1, (percent - UNITY) / (edge - UNITY)) ** 2, 0.1);
}

/** Whole frames, and never into the fade of the other side. */
export function limitFade(given: {
  fade: MediaTime;
  duration: MediaTime;
  otherFade: MediaTime;
  fps: FrameRate;
}) {
  return clamp(snapTimeToFrame({ time: given.fade, fps: given.fps }), 0, given.duration - given.otherFade);
}
