import type { VideoSample } from 'mediabunny';
import { SamplePainter } from '../../../media/video/SamplePainter';
import type { CanvasSize } from '../../../model/project';
import { composesOnGpu } from '../../../render/compositor/compositorModule';
import { hasSameSize } from '../../../render/compositor/surfaces';
import { yuvToRgb } from './conversions';
import type { Film } from './films';
import { copySample, isYuvSample } from './samples';
import { createYuvPicture } from './yuv';

type PaintSample = (sample: VideoSample) => Promise<void>;

/** Paints films by the conversion whose reverse takes painted frames to the encoder. */
function createExactPainter(canvas: OffscreenCanvas): PaintSample {
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('无法获取视频画面的 2D 上下文');
  const yuv = createYuvPicture(canvas);
  const image = new ImageData(canvas.width, canvas.height);
  return async sample => {
    await copySample(sample, yuv);
    yuvToRgb(yuv, new Int32Array(image.data.buffer));
    context.putImageData(image, 0, 0);
  };
}

/** Paints decoded frames onto their canvases, for a cut of that size. */
export function createFilmPainter(cutSize: CanvasSize) {
  const easels = new WeakMap<
    OffscreenCanvas,
    { shown?: VideoSample; exact?: PaintSample; browser: SamplePainter }
  >();
  return async ({ canvas, sample }: Film): Promise<void> => {
    const easel = easels.get(canvas) ?? { browser: new SamplePainter() };
    easels.set(canvas, easel);
    if (easel.shown === sample) return;
    easel.shown = sample;
    // A GPU converts well, and faster. But a film of the cut's size may go unpainted in the next frame, and must match.
    const isExact = isYuvSample(sample, canvas) && (hasSameSize(canvas, cutSize) || !composesOnGpu());
    if (!isExact) return easel.browser.paint(sample, canvas);
    easel.exact ??= createExactPainter(canvas);
    await easel.exact(sample);
  };
}
