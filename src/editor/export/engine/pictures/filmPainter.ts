import type { VideoSample } from 'mediabunny';
import type { CanvasSize } from '../../../model/project';
import { composesOnGpu } from '../../../render/compositor/compositorModule';
import { hasSameSize } from '../../../render/compositor/surfaces';
import { yuvToRgb } from './conversions';
import type { Film } from './films';
import { copySample, isYuvSample } from './samples';
import { createYuvPicture, type YuvPicture } from './yuv';

/** Paints decoded frames onto their canvases, for a cut of that size. */
export function createFilmPainter(cutSize: CanvasSize) {
  const shownOn = new WeakMap<OffscreenCanvas, VideoSample>();
  const scratches = new WeakMap<OffscreenCanvas, { yuv: YuvPicture; image: ImageData }>();

  return async ({ canvas, sample }: Film): Promise<void> => {
    if (shownOn.get(canvas) === sample) return;
    shownOn.set(canvas, sample);
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) throw new Error('无法获取视频画面的 2D 上下文');
    const { width, height } = canvas;

    // A film of the cut's size may go unpainted in the next frame, and must keep its colours. Any other is converted
    // by whoever is faster: without a GPU the browser takes twice as long.
    if (!isYuvSample(sample, canvas) || (composesOnGpu() && !hasSameSize(canvas, cutSize))) {
      // A film with transparency would let the canvas's last frame show through.
      if (sample.hasAlpha) context.clearRect(0, 0, width, height);
      return sample.drawWithFit(context, { fit: 'fill' });
    }
    const scratch = scratches.get(canvas) ?? {
      yuv: createYuvPicture(canvas),
      image: new ImageData(width, height),
    };
    scratches.set(canvas, scratch);
    await copySample(sample, scratch.yuv);
    yuvToRgb(scratch.yuv, new Int32Array(scratch.image.data.buffer));
    context.putImageData(scratch.image, 0, 0);
  };
}
