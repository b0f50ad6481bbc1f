import type { PixelSize } from '../naturalSize';
import type { BitmapOutputJob, ImageOutputJob, PlanImage } from './imagePlan';

/** From here on little time is won. */
const mostEighths = 5;

/**
 * A camera's picture for a job that draws it much smaller. A JPEG can be decoded at eighths of its size, which takes a
 * fraction of the time and memory. Nothing where the picture has to be decoded whole.
 */
export async function decodeReduced(
  picture: Blob,
  { width, height }: PixelSize,
  { matrix = {}, pieces }: ImageOutputJob | BitmapOutputJob,
): Promise<PlanImage | undefined> {
  const { a = 1, b = 0, c = 0, d = 1 } = matrix;
  const eighths = Math.ceil(8 * Math.max(Math.hypot(a, b), Math.hypot(c, d)));
  if (picture.type !== 'image/jpeg' || pieces || eighths > mostEighths) return undefined;
  if (typeof ImageDecoder === 'undefined') return undefined;
  // The decoder takes the next smaller size that it has.
  const side = (length: number) => Math.ceil((length * eighths) / 8) + 1;
  const decoder = new ImageDecoder({
    type: picture.type,
    data: await picture.arrayBuffer(),
    desiredWidth: side(width),
    desiredHeight: side(height),
  });
  try {
    return { source: (await decoder.decode()).image, width, height };
  } catch {
    // The type of the file may be wrong.
    return undefined;
  } finally {
    decoder.close();
  }
}
