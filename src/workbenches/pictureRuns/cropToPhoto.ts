import { renderImagePlan } from '@/storage/media/output/renderImagePlan';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import { clipToSize, toPixelRect } from '@/storage/media/pixels/geometry';
import { readImagePixels } from '@/storage/media/pixels/readPixels';

const nearWhite = 240;
const leastShare = 0.05;

/**
 * Cuts off the white margins of a result whose photo was sent with margins. Nothing when the model has painted over
 * them, or too little would be left.
 */
export async function cropOutputToPhoto(image: string | Blob, crop: FractionRect): Promise<Blob | undefined> {
  if (crop.width * crop.height < leastShare) return undefined;
  const { width, height, data } = await readImagePixels(image);
  const photo = clipToSize(toPixelRect(crop, { width, height }), { width, height });
  if (photo.width <= 0 || photo.height <= 0) return undefined;

  const step = Math.max(2, Math.round(Math.min(width, height) / 200));
  let [white, outside] = [0, 0];
  for (let y = 0; y < height; y += step) {
    for (let x = 0; x < width; x += step) {
      const isInside =
        x >= photo.x && x < photo.x + photo.width && y >= photo.y && y < photo.y + photo.height;
      if (isInside) continue;
      outside++;
      const at = (y * width + x) * 4;
      if (data.subarray(at, at + 3).every(value => value >= nearWhite)) white++;
    }
  }
  if (outside === 0 || white < outside * 0.9) return undefined;
  return renderImagePlan(image, {
    plan: () => ({
      width: photo.width,
      height: photo.height,
      matrix: { e: -photo.x, f: -photo.y },
      type: 'image/png',
    }),
  });
}
