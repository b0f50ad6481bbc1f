import { runMediaJob } from './runMediaJob';

const megabyte = 1024 * 1024;

/** The larger a file, the smaller what is made of it. What lies below the first tier is never touched. */
const tiers = [
  { overBytes: 4 * megabyte, maxEdge: 4096, quality: 0.92 },
  { overBytes: 10 * megabyte, maxEdge: 3072, quality: 0.9 },
  { overBytes: 20 * megabyte, maxEdge: 2560, quality: 0.86 },
] as const;

/** A smaller JPEG of the image, or the image itself when that wouldn't be smaller. */
export async function compressToEdge(image: Blob, maxEdge: number, quality: number): Promise<Blob> {
  const request = { image, target: { maxEdge }, type: 'image/jpeg', quality, always: true } as const;
  const smaller = await runMediaJob('scale', request).catch(() => undefined);
  return smaller && smaller.size < image.size ? smaller : image;
}

export async function compressBySize(image: Blob): Promise<Blob> {
  const tier = tiers.findLast(({ overBytes }) => image.size > overBytes);
  return tier ? compressToEdge(image, tier.maxEdge, tier.quality) : image;
}
