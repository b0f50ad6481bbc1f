import { type FrameRate, frameRateToNumber, mediaTimeFromFrames } from '../../model/frames';
import { TICKS_PER_SECOND } from '../../model/time';
import { firstFrameOfSecond, formatTimecode } from '../../model/timecode';
import { pixelsPerSecondAt, timeToPixelPosition } from './scale';

const RULER_LABEL_MIN_SPACING_PX = 90;
const RULER_TICK_MIN_SPACING_PX = 12;
const FRAME_INTERVALS = [1, 2, 3, 4, 5, 6, 10, 12, 15, 20, 25, 30];
const SECOND_INTERVALS = [1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 21_600, 86_400];

/** In frames as a timecode counts them: 30 to the second, also at 29.97 fps. A label's interval is a whole number of ticks. */
function computeRulerTickSpacing({ zoomLevel, fps }: { zoomLevel: number; fps: FrameRate }) {
  const perSecond = Math.max(1, Math.round(frameRateToNumber(fps)));
  const intervals = [
    ...FRAME_INTERVALS.filter(count => count < perSecond && perSecond % count === 0),
    ...SECOND_INTERVALS.map(seconds => seconds * perSecond),
  ];
  const spacing = (frames: number) => (frames / perSecond) * pixelsPerSecondAt(zoomLevel);
  const perLabel =
    intervals.find(frames => spacing(frames) >= RULER_LABEL_MIN_SPACING_PX) ?? Math.max(...intervals);
  const perTick =
    intervals.find(frames => spacing(frames) >= RULER_TICK_MIN_SPACING_PX && perLabel % frames === 0) ??
    perLabel;
  return { perSecond, perLabel, perTick, stepPx: spacing(perTick) };
}

/** "01:05" on a second, "12f" within one. */
function rulerLabel(second: number, frameOfSecond: number, rate: FrameRate): string {
  if (frameOfSecond > 0) return `${frameOfSecond}f`;
  const format = second >= 3600 ? 'HH:MM:SS' : 'MM:SS';
  return formatTimecode({ time: second * TICKS_PER_SECOND, rate, format });
}

/** The ticks between two positions of the timeline's content. Each second starts anew, or 29.97 fps would drift off its labels. */
export function listRulerTicks(view: { zoomLevel: number; fps: FrameRate; left: number; right: number }) {
  const { zoomLevel, fps, left, right } = view;
  const { perSecond, perLabel, perTick, stepPx } = computeRulerTickSpacing(view);
  const ticks: { index: number; x: number; label?: string }[] = [];
  for (let index = Math.max(0, Math.floor(left / stepPx)); index * stepPx < right; index++) {
    const count = index * perTick;
    const second = Math.floor(count / perSecond);
    const frameOfSecond = count % perSecond;
    const frames = firstFrameOfSecond(second, fps) + frameOfSecond;
    // Now and then a second is a frame short.
    if (frames >= firstFrameOfSecond(second + 1, fps)) continue;
    ticks.push({
      index,
      x: timeToPixelPosition(mediaTimeFromFrames({ fps, frames }), zoomLevel),
      label: count % perLabel === 0 ? rulerLabel(second, frameOfSecond, fps) : undefined,
    });
  }
  return ticks;
}
