import { greatestCommonDivisor } from '../../model/numbers';
import type { CanvasSize } from '../../model/project';

export interface LabelledCanvasPreset extends CanvasSize {
  label: string;
  /** Like "16:9". */
  ratio: string;
  orientation: 'landscape' | 'portrait';
}

/** "16:9" for 1920 × 1080. */
function aspectRatioLabel({ width, height }: CanvasSize): string {
  const divisor = greatestCommonDivisor(width, height);
  return `${width / divisor}:${height / divisor}`;
}

function preset(
  name: string,
  width: number,
  height: number,
  ratio = aspectRatioLabel({ width, height }),
): LabelledCanvasPreset {
  const label = `${ratio} ${name}`;
  return { label, ratio, width, height, orientation: width > height ? 'landscape' : 'portrait' };
}

export const canvasPresets: readonly LabelledCanvasPreset[] = [
  preset('横屏', 1920, 1080),
  preset('标准', 1440, 1080),
  preset('宽银幕', 2538, 1080, '2.35:1'),
  preset('竖屏', 1080, 1920),
  preset('竖版', 1080, 1440),
  preset('方形', 1080, 1080),
];

export const sameCanvasSize = (a: CanvasSize, b: CanvasSize | null | undefined) =>
  a.width === b?.width && a.height === b.height;

export function findCanvasPreset(size: CanvasSize): LabelledCanvasPreset | undefined {
  return canvasPresets.find(entry => sameCanvasSize(entry, size));
}
