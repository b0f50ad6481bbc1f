// Parts of content hashes. A texture's own size is no part of its hash: the cache compares that itself.
import type { LayerTransform } from '../compositor/records';
import type { LoadedPicture } from '../imageSource';

const sourceNumbers = new WeakMap<object, number>();
let sourceCount = 0;

/** Equal for equal pictures. A decoder's canvas holds one frame after another, so the timestamp counts too. */
export function textureSourceKey({ source, timestamp }: LoadedPicture): string {
  if (!sourceNumbers.has(source)) sourceNumbers.set(source, ++sourceCount);
  return `@${sourceNumbers.get(source)}${timestamp === undefined ? '' : `/${timestamp}`}`;
}

export function layerTransformKey({
  centerX,
  centerY,
  width,
  height,
  rotationDegrees,
  flipX,
  flipY,
}: LayerTransform): string {
  return [centerX, centerY, width, height, rotationDegrees, Number(flipX), Number(flipY)].join(':');
}
