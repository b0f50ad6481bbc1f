import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { clamp } from '@/common/numbers';
import { clampEnd, clampStart, isLongEnough } from '../../clips/clipWindow';
import { formatSpeed, normalizeSpeed, speedRange } from '../../clips/times';

export type AudioEditMode = 'trim' | 'speed';

const firstWindowSeconds = 10;

/** The window with which trimming begins. Empty for a sound of unknown length. */
export const initialWindow = (duration: number): TimeRange => ({
  start: 0,
  end: Math.min(firstWindowSeconds, duration),
});

/** Fits the window into a sound of this length, and keeps its own length if possible. */
export function fitWindow(window: TimeRange, duration: number): TimeRange {
  const { start, end } = window;
  if (start === 0 && end === 0) return initialWindow(duration);
  if (0 <= start && start <= end && end <= duration) return window;
  const length = clamp(end - start, 0, duration);
  const fittedStart = clamp(start, 0, duration - length);
  return { start: fittedStart, end: fittedStart + length };
}

/** Moves an edge of the window to the playhead. If the playhead is outside, the window moves there with its length. */
export function setEdge(window: TimeRange, edge: 'start' | 'end', time: number, duration: number): TimeRange {
  const length = window.end - window.start;
  if (edge === 'start') {
    if (isLongEnough({ start: time, end: window.end })) return { start: time, end: window.end };
    const start = clampStart(time, duration);
    return { start, end: Math.min(duration, start + length) };
  }
  if (isLongEnough({ start: window.start, end: time })) return { start: window.start, end: time };
  const end = clampEnd(time, 0, duration);
  return { start: Math.max(0, end - length), end };
}

/** The number of the speed slider's positions. Double and half speed are equally far from 1. */
export const speedSteps = 200;

const { min, max } = speedRange;
const span = Math.log(max / min);

export function speedAtPosition(position: number): number {
  if (Number.isNaN(position)) return 1;
  return normalizeSpeed(min * Math.exp((clamp(position, 0, speedSteps) / speedSteps) * span));
}

export const positionOfSpeed = (speed: number): number =>
  Math.round((Math.log(normalizeSpeed(speed) / min) / span) * speedSteps);

const stepsOfOne = 20;

/** The next speed above or below, in steps of a twentieth. */
export function stepSpeed(speed: number, direction: 1 | -1): number {
  const at = speed * stepsOfOne;
  // Rounded first: 1.1 × 20 is a little more than 22.
  const whole = Math.round(at * 1000) / 1000;
  const next = direction === 1 ? Math.floor(whole) + 1 : Math.ceil(whole) - 1;
  return normalizeSpeed(next / stepsOfOne);
}

/** Reads a typed speed; nothing if the text is no number. */
export function readSpeed(text: string): number | undefined {
  const value = text.trim() === '' ? Number.NaN : Number(text);
  return Number.isFinite(value) ? normalizeSpeed(value) : undefined;
}

interface EditState {
  mode: AudioEditMode;
  selection: TimeRange | null;
  speed: number;
  duration: number;
}

/** The text of the button that starts the edit, and the reason if it can't be pressed. */
export function validateAudioEdit({ mode, selection, speed, duration }: EditState): {
  label: string;
  refusal?: string;
} {
  const label = mode === 'trim' ? '生成片段' : `生成 ${formatSpeed(speed)}×`;
  const segment = mode === 'trim' ? selection : { start: 0, end: duration };
  if (!(duration > 0)) return { label, refusal: '正在读取音频时长' };
  if (!segment || !isLongEnough(segment)) return { label, refusal: '音频片段至少 0.1 秒' };
  if (mode === 'speed' && speed === 1) return { label, refusal: '请先调整速度' };
  return { label };
}
