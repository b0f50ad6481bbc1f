/*
 * Shrinks pictures away from the page's thread. Each request is answered under its own id with a
 * smaller picture, a note that it already fits, or an error text. All requests hang on one promise
 * chain, so replies leave in the order in which requests came.
 */
import { errorMessage } from '@/common/errors';
import { scaleToFit } from './drawing';
import type { ThumbnailOutcome, ThumbnailReply, ThumbnailRequest } from './thumbnailMessages';

function hasTransparency(context: OffscreenCanvasRenderingContext2D): boolean {
  const { data } = context.getImageData(0, 0, context.canvas.width, context.canvas.height);
  // Alpha is every fourth byte, starting at index 3. Values from 250 up count as opaque, so faint
  // rounding doesn't force a WebP.
  for (let alpha = 3; alpha < data.length; alpha += 4) if ((data[alpha] ?? 0) < 250) return true;
  return false;
}

async function makeThumbnail({ blob, maxSize }: ThumbnailRequest): Promise<ThumbnailOutcome> {
  const picture = await createImageBitmap(blob);
  try {
    const scale = scaleToFit(picture.width, picture.height, maxSize);
    if (scale === 1) return { small: true };
    // A thin strip could round to nothing: 2 pixels at a scale of 0.2 give 0, and a bitmap can't
    // be resized to that.
    const width = Math.max(1, Math.round(picture.width * scale));
    const height = Math.max(1, Math.round(picture.height * scale));
    const small = await createImageBitmap(picture, {
      resizeWidth: width,
      resizeHeight: height,
      resizeQuality: 'high',
    });
    try {
      const canvas = new OffscreenCanvas(width, height);
      const context = canvas.getContext('2d');
      if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
      context.drawImage(small, 0, 0);
      // A JPEG would show a cut-out, or the corners of a turned picture, on black.
      const type = blob.type !== 'image/jpeg' && hasTransparency(context) ? 'image/webp' : 'image/jpeg';
      return { blob: await canvas.convertToBlob({ type, quality: 0.9 }) };
    } finally {
      small.close();
    }
  } finally {
    picture.close();
  }
}

// Requests run one after the other: the page's watchdog guards the oldest, which must be the one that is worked on.
let previous: Promise<void> = Promise.resolve();

self.onmessage = ({ data }: MessageEvent<ThumbnailRequest>) => {
  previous = previous.then(async () => {
    // The error becomes a reply here because a rejected chain would skip every later request.
    const outcome = await makeThumbnail(data).catch(error => ({ error: errorMessage(error, 'failed') }));
    self.postMessage({ ...outcome, id: data.id } satisfies ThumbnailReply);
  });
};
