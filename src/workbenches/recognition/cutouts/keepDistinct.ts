import { rectContainment, toPixelRect } from '@/storage/media/pixels/geometry';
import type { Mask } from '@/storage/media/pixels/masks';
import type { Cutout, CutoutRequest } from './records';

/** The overlap of two masks, as a share of their common area. */
function overlap(a: Mask, b: Mask): number {
  let [both, either] = [0, 0];
  for (let index = 0; index < a.length; index++) {
    if (a[index] && b[index]) both++;
    if (a[index] || b[index]) either++;
  }
  return either === 0 ? 1 : both / either;
}

/**
 * Sorts cutouts, the best first, and drops those that are the whole picture, reach far out of the drawn box, or repeat
 * a better one.
 */
export function keepDistinct<Found extends Pick<Cutout, 'mask' | 'bbox' | 'score'>>(
  found: readonly Found[],
  { picture, prompt }: { picture: { width: number; height: number }; prompt: CutoutRequest['prompt'] },
): Found[] {
  const drawn = 'box' in prompt ? toPixelRect(prompt.box, picture) : undefined;
  const kept: Found[] = [];
  for (const cutout of found.toSorted((a, b) => b.score - a.score)) {
    if (!cutout.mask.includes(0)) continue;
    if (drawn && rectContainment(toPixelRect(cutout.bbox, picture), drawn) < 0.7) continue;
    if (kept.every(better => overlap(better.mask, cutout.mask) < 0.9)) kept.push(cutout);
  }
  return kept;
}
