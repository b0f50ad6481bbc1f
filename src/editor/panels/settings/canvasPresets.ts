import type { CanvasSize } from '../../model/project';

export interface LabelledCanvasPreset extends CanvasSize {
  label: string;
  /** Like "16:9". */
  ratio: string;
  orientation: 'landscape' | 'portrait';
}

function preset(label: string, ratio: string, width: number, height: number): LabelledCanvasPreset {
  return { label, ratio, width, height, orientation: width > height ? 'landscape' : 'portrait' };
}

export const canvasPresets: readonly LabelledCanvasPreset[] = [
  preset('16:9 横屏', '16:9', 1920, 1080),
  preset('4:3 标准', '4:3', 1440, 1080),
  preset('2.35:1 宽银幕', '2.35:1', 2538, 1080),
  preset('9:16 竖屏', '9:16', 1080, 1920),
  preset('3:4 竖版', '3:4', 1080, 1440),
  preset('1:1 方形', '1:1', 1080, 1080),
];

export const sameCanvasSize = (a: CanvasSize, b: CanvasSize | null | undefined) =>
  a.width === b?.width && a.height === b.height;

export function findCanvasPreset(size: CanvasSize): LabelledCanvasPreset | undefined {
  return canvasPresets.find(entry => sameCanvasSize(entry, size));
}

const greatestCommonDivisor = (a: number, b: number): number => (b ? greatestCommonDivisor(b, a % b) : a);

/** "16:9" for 1920 × 1080. */
export function aspectRatioLabel({ width, height }: CanvasSize): string {
  const divisor = greatestCommonDivisor(width, height);
  return `${width / divisor}:${height / divisor}`;
}
