import { getEffectiveLists } from '@/generation/rules/modelParams';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { FractionRect } from '@/storage/media/pixels/geometry';

/**
 * The ratio to ask a model for, so that a picture comes back in its own shape. One that the model doesn't know comes
 * back square, with the photo distorted or cut.
 */
export function outputRatio(
  modelId: string,
  { width, height }: PixelSize,
  photo: Pick<FractionRect, 'width' | 'height'> = { width: 1, height: 1 },
): string | undefined {
  const { supportedRatios } = getEffectiveLists(getModelConfig(modelId), 'IMG2IMG');
  const wanted = Math.log((width * photo.width) / (height * photo.height));
  const distances = supportedRatios.flatMap(ratio => {
    const [across = 0, down = 0] = ratio.split(':').map(Number);
    return across > 0 && down > 0 ? [{ ratio, apart: Math.abs(Math.log(across / down) - wanted) }] : [];
  });
  return distances.sort((a, b) => a.apart - b.apart)[0]?.ratio;
}
