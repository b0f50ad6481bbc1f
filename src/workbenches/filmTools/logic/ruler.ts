import { clamp } from '@/common/numbers';

const levels = [
  { label: '1×', interval: 2, width: 100 },
  { label: '2×', interval: 1, width: 200 },
  { label: '4×', interval: 0.5, width: 400 },
] as const;

export const clampZoomIndex = (index: number): number => clamp(index, 0, levels.length - 1);

const levelAt = (index: number) => levels[clampZoomIndex(index)] ?? levels[0];

export const zoomLabel = (index: number): string => levelAt(index).label;

/** The track's width, in percent of the part in view. */
export const zoomWidthPercent = (index: number): number => levelAt(index).width;

/** How many labels have room beside each other in view. */
const labelsInView = 12;
const longIntervals = [1, 2, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600];

export interface RulerTick {
  time: number;
  isMajor: boolean;
  label?: string;
}

function tickLabel(time: number, interval: number): string {
  const [minutes, seconds] = [Math.floor(time / 60), time % 60];
  const text =
    interval < 1 ? seconds.toFixed(1).padStart(4, '0') : String(Math.round(seconds)).padStart(2, '0');
  return `${minutes}:${text}`;
}

/** A mark at every half interval and a label at every whole one that has room. A long film has longer intervals. */
export function rulerTicks(duration: number, zoomIndex: number): RulerTick[] {
  if (!(duration > 0) || !Number.isFinite(duration)) return [];
  const { interval: shortest, width } = levelAt(zoomIndex);
  const room = (labelsInView * width) / 100;
  const interval =
    [shortest, ...longIntervals].find(length => length >= shortest && duration / length <= room) ??
    Math.ceil(duration / room / 3600) * 3600;
  const count = Math.floor((duration * 2) / interval + 1e-9) + 1;
  return Array.from({ length: count }, (_, index) => {
    const time = (index * interval) / 2;
    const isMajor = index % 2 === 0;
    const hasLabel = isMajor && time + interval / 2 <= duration;
    return { time, isMajor, ...(hasLabel && { label: tickLabel(time, interval) }) };
  });
}
