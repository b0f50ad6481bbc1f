import type { PixelRect } from '@/storage/media/output/imagePlan';

/** A part of an image, as a PNG. Runs in a worker and on the page alike. */
export async function cropImage({ image, rect }: { image: Blob; rect: PixelRect }): Promise<Blob> {
  const { x, y, w, h } = rect;
  const part = await createImageBitmap(image, x, y, w, h);
  try {
    const canvas = new OffscreenCanvas(w, h);
    canvas.getContext('2d')?.drawImage(part, 0, 0);
    return await canvas.convertToBlob({ type: 'image/png' });
  } finally {
    part.close();
  }
}
