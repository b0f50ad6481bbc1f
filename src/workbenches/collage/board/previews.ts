import { loadOnce } from '@/common/async';
import { acquireDownscaledImage } from '@/storage/media/decoding/downscaledImages';
import { type LoadedImage, loadCanvasSafeImage } from '@/storage/media/images';
import type { CollagePicture } from '../records';
import { boardSize } from './geometry';

interface Preview {
  element: HTMLImageElement;
  /** The size of the full picture. */
  width: number;
  height: number;
}

/** Loads pictures for the board, no longer than the board itself, so that even 4K pictures show quickly. */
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
      return loadOnce(known, sourceUrl, () => read(sourceUrl));
    },
    release() {
      for (const release of releases) release();
    },
  };
}
