import { compressToEdge } from '../media/compressImage';

/** The bytes that the browser edition's back end takes in one request, with room for the base64 form of some routes. */
export const webImageBytes = 12 * 1024 * 1024;

const steps = [
  { maxEdge: 4096, quality: 0.9 },
  { maxEdge: 3072, quality: 0.88 },
  { maxEdge: 2048, quality: 0.85 },
  { maxEdge: 1536, quality: 0.8 },
  { maxEdge: 1024, quality: 0.75 },
] as const;

/** Compresses the images that take more than their share, step by step, until all together fit. */
export async function shrinkImages(images: readonly Blob[], maxBytes = webImageBytes): Promise<Blob[]> {
  const share = maxBytes / images.length;
  let fitted = [...images];
  for (const { maxEdge, quality } of steps) {
    if (fitted.reduce((sum, { size }) => sum + size, 0) <= maxBytes) break;
    fitted = await Promise.all(
      fitted.map((current, index) => {
        const original = images[index] ?? current;
        return current.size > share ? compressToEdge(original, maxEdge, quality) : current;
      }),
    );
  }
  return fitted;
}
