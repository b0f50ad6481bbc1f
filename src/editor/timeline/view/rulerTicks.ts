import { type FrameRate, frameDuration, frameRateToNumber } from '../../model/frames';
import { type MediaTime, mediaTimeFromSeconds, TICKS_PER_SECOND } from '../../model/time';
import { formatTimecode } from '../../model/timecode';
import { pixelsPerSecondAt, timeToPixelPosition } from './scale';

const RULER_LABEL_MIN_SPACING_PX = 90;
const RULER_TICK_MIN_SPACING_PX = 12;
const FRAME_INTERVALS = [1, 2, 3, 4, 5, 6, 10, 12, 15, 20, 25, 30];
const SECOND_INTERVALS = [1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 21_600, 86_400];

/** The label interval is a whole multiple of the tick interval. */
export function computeRulerTickSpacing({ zoomLevel, fps }: { zoomLevel: number; fps: FrameRate }) {
  const frame = frameDuration({ fps });
  const framesPerSecond = Math.round(frameRateToNumber(fps));
  const intervals = [
    ...FRAME_INTERVALS.filter(count => count < framesPerSecond && framesPerSecond % count === 0).map(
      count => count * frame,
    ),
    ...SECOND_INTERVALS.map(seconds => seconds * TICKS_PER_SECOND),
  ];
  const spacing = (interval: MediaTime) => (interval / TICKS_PER_SECOND) * pixelsPerSecondAt(zoomLevel);
  const label =
    intervals.find(interval => spacing(interval) >= RULER_LABEL_MIN_SPACING_PX) ?? Math.max(...intervals);
  // At 29.97 fps no count of frames divides a second.
  const tick =
    [...intervals, label / 5].find(
      interval =>
        spacing(interval) >= RULER_TICK_MIN_SPACING_PX && interval < label && label % interval === 0,
    ) ?? label;
  return { labelIntervalSeconds: label / TICKS_PER_SECOND, tickIntervalSeconds: tick / TICKS_PER_SECOND };
}

/** "01:05" on a second, "12f" within one. */
function rulerLabel(time: MediaTime, rate: FrameRate, countsFrames: boolean): string {
  const frames = Number(formatTimecode({ time, rate }).slice(-2));
  if (countsFrames && frames > 0) return `${frames}f`;
  return formatTimecode({ time, rate, format: time >= 3600 * TICKS_PER_SECOND ? 'HH:MM:SS' : 'MM:SS' });
}

/** The ticks between two positions of the timeline's content. */
export function listRulerTicks(view: { zoomLevel: number; fps: FrameRate; left: number; right: number }) {
  const { zoomLevel, fps, left, right } = view;
  const { labelIntervalSeconds, tickIntervalSeconds } = computeRulerTickSpacing(view);
  const ticksPerLabel = Math.round(labelIntervalSeconds / tickIntervalSeconds);
  const step = tickIntervalSeconds * pixelsPerSecondAt(zoomLevel);
  const ticks: { index: number; x: number; label?: string }[] = [];
  for (let index = Math.max(0, Math.floor(left / step)); index * step < right; index++) {
    const time = mediaTimeFromSeconds({ seconds: index * tickIntervalSeconds });
    const label = index % ticksPerLabel === 0 ? rulerLabel(time, fps, labelIntervalSeconds < 1) : undefined;
    ticks.push({ index, x: timeToPixelPosition(time, zoomLevel), label });
  }
  return ticks;
}
