import type { Size } from '@/canvas/model/records';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import { type ContentRect, detectContentRect } from './contentRect';

const maskEdge = 1024;

/**
 * The content of a picture that was turned before, so that its empty corners don't grow with every turn. Null for any
 * other: the transparent margin of a cut-out is part of it.
 */
export async function findTurnedContent(file: Blob, size: Size): Promise<ContentRect | null> {
  if (file.type === 'image/jpeg') return null;
  const { width, height, scale } = fitOutputSize(size.width, size.height, maskEdge);
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  const small = await createImageBitmap(file, {
    resizeWidth: width,
    resizeHeight: height,
    resizeQuality: 'medium',
  }).catch(() => undefined);
  if (!context || !small) return null;
  context.drawImage(small, 0, 0);
  small.close();
  const pixels = context.getImageData(0, 0, width, height).data;
  const data = new Uint8Array(width * height).map((_, at) => pixels[at * 4 + 3] ?? 0);
  const found = detectContentRect({ data, width, height });
  if (!found?.angle) return null;
  return {
    angle: found.angle,
    centerX: found.centerX / scale,
    centerY: found.centerY / scale,
    width: found.width / scale,
    height: found.height / scale,
  };
}
