import { getEffectiveLists } from '@/generation/rules/modelParams';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { FractionRect } from '@/storage/media/pixels/geometry';

/**
 * The ratio to request from a model, so that a picture keeps its shape. With a ratio that the model doesn't know, the
 * result is square, and the photo distorted or cut.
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
