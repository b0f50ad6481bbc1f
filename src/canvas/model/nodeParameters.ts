import { isUsableText } from '@/common/texts';
import type { CanvasNodeData } from './records';

export interface SeedParameters {
  aspectRatio?: string;
  aspectRatioValue?: string;
  duration?: number;
  videoSize?: string;
}

/** Clears what a launcher was seeded with. */
export const clearedSeeds = {
  extendSeedVideoSize: undefined,
  seedConfigDuration: undefined,
  seedConfigAspectRatio: undefined,
} satisfies Partial<CanvasNodeData>;

/** The parameters that a launcher was seeded with. */
export function seedParameters(data: CanvasNodeData): SeedParameters {
  const { extendSeedVideoSize: videoSize, seedConfigDuration: duration, seedConfigAspectRatio: ratio } = data;
  return {
    ...(isUsableText(videoSize) && { videoSize }),
    ...(typeof duration === 'number' && Number.isInteger(duration) && duration > 0 && { duration }),
    ...(isUsableText(ratio) && { aspectRatio: ratio === 'auto' ? 'Auto' : ratio, aspectRatioValue: ratio }),
  };
}
