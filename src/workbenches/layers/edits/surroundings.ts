import { clamp } from '@/common/numbers';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { Layer } from '../stack/records';

const roomAround = 1.6;

/**
 * The part of a picture in which a model sees a layer, in pixels. `fit` widens a size to a ratio that the model knows:
 * from any other, the layer would come back too wide or too narrow.
 */
export function surroundingsOf(
  layer: Pick<Layer, 'x' | 'y' | 'w' | 'h'>,
  source: PixelSize,
  fit: (size: PixelSize) => PixelSize,
) {
  const own = { width: layer.w * source.width, height: layer.h * source.height };
  const wanted = fit({
    width: Math.min(source.width, roomAround * own.width),
    height: Math.min(source.height, roomAround * own.height),
  });
  const scale = Math.min(1, source.width / wanted.width, source.height / wanted.height);
  const shrunk = { width: Math.round(wanted.width * scale), height: Math.round(wanted.height * scale) };
  const holdsLayer = shrunk.width >= own.width && shrunk.height >= own.height;
  const { width, height } = holdsLayer ? shrunk : source;
  const placed = (middle: number, length: number, side: number) =>
    clamp(Math.round(middle * side - length / 2), 0, side - length);
  return {
    left: placed(layer.x + layer.w / 2, width, source.width),
    top: placed(layer.y + layer.h / 2, height, source.height),
    width,
    height,
  };
}
