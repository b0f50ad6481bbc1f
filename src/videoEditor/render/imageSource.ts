import { loadImageElement } from '@/common/loadImageElement';
import { LruMap } from '@/common/lruMap';
import type { CanvasSize } from '../model/project';

export interface LoadedPicture extends CanvasSize {
  source: CanvasImageSource;
  /** The time of a video frame, in seconds of its film. */
  timestamp?: number;
  /** Whether something may show through a video frame. */
  hasAlpha?: boolean;
}

const MAX_IMAGES = 128;
const MAX_PIXELS = 100_000_000;
/** So many images stay whatever their size, or loading ahead would push out those that it has just loaded. */
const MIN_IMAGES = 8;

const images = new LruMap<string, { loading: Promise<LoadedPicture>; pixels: number }>(MAX_IMAGES);

async function decodeImage(url: string, maxSourceSize = Number.POSITIVE_INFINITY): Promise<LoadedPicture> {
  const image = await loadImageElement(url);
  const natural = { source: image, width: image.naturalWidth, height: image.naturalHeight };
  const scale = maxSourceSize / Math.max(natural.width, natural.height);
  if (scale >= 1) return natural;

  const width = Math.max(1, Math.round(natural.width * scale));
  const height = Math.max(1, Math.round(natural.height * scale));
  const ctx = new OffscreenCanvas(width, height).getContext('2d');
  if (!ctx) return natural;
  ctx.imageSmoothingQuality = 'high';
  ctx.drawImage(image, 0, 0, width, height);
  return { source: ctx.canvas, width, height };
}

function forgetOldest(): void {
  let pixels = [...images].reduce((sum, [, entry]) => sum + entry.pixels, 0);
  for (const [key, entry] of images) {
    if (pixels <= MAX_PIXELS || images.size <= MIN_IMAGES) return;
    pixels -= entry.pixels;
    images.delete(key);
  }
}

/** No side of the picture exceeds `maxSourceSize`. Recent ones are kept; a failure isn't. */
export function loadImageSource({
  url,
  maxSourceSize,
}: {
  url: string;
  maxSourceSize?: number;
}): Promise<LoadedPicture> {
  const key = `${url}::${maxSourceSize ?? 'full'}`;
  const cached = images.get(key);
  if (cached) return cached.loading;

  const entry = { loading: decodeImage(url, maxSourceSize), pixels: 0 };
  images.set(key, entry);
  entry.loading.then(
    ({ width, height }) => {
      entry.pixels = width * height;
      forgetOldest();
    },
    () => images.delete(key),
  );
  return entry.loading;
}
