import { acquireDownscaledImage } from '@/storage/media/decoding/downscaledImages';
import { type LoadedImage, loadCanvasSafeImage } from '@/storage/media/images';
import type { CollagePicture } from '../records';
import { boardSize } from './geometry';

interface Preview {
  element: HTMLImageElement;
  /** Of the full-size picture. */
  width: number;
  height: number;
}

/** Pictures as the board draws them: no longer than the board itself. What was made in 4K shows at once. */
export function createPreviews() {
  const known = new Map<string, Promise<Preview>>();
  const releases: (() => void)[] = [];

  async function read(src: string): Promise<Preview> {
    const held = acquireDownscaledImage(src, boardSize.width);
    releases.push(held.release);
    const { url, sourceWidth, sourceHeight } = await held.image;
    const { img, revoke }: LoadedImage = await loadCanvasSafeImage(url);
    releases.push(revoke);
    return {
      element: img,
      width: sourceWidth || img.naturalWidth,
      height: sourceHeight || img.naturalHeight,
    };
  }

  return {
    load({ sourceUrl }: CollagePicture): Promise<Preview> {
      const loading = known.get(sourceUrl) ?? read(sourceUrl);
      known.set(sourceUrl, loading);
      // What failed may be tried again.
      loading.catch(() => known.delete(sourceUrl));
      return loading;
    },
    release() {
      for (const release of releases) release();
    },
  };
}
