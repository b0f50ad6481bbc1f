import type { VideoSample } from 'mediabunny';

/** Whether the processor has decoded a frame, which else lies on the GPU. */
export const isPlanar = (sample: VideoSample) => sample.format === 'I420';

/** `alpha` counts for the first call only. All frames of a film agree on it. */
function contextOf(canvas: OffscreenCanvas, alpha = false): OffscreenCanvasRenderingContext2D {
  const context = canvas.getContext('2d', { alpha });
  if (!context) throw new Error('无法获取视频画面的 2D 上下文');
  return context;
}

/**
 * Paints decoded frames upright and over a whole canvas, one at a time. Without a GPU, drawing a 1080p frame takes
 * 20 ms, and asking it for the same pixels a fraction of that.
 */
export class SamplePainter {
  private pixels?: ImageData;
  private unturned?: OffscreenCanvas;

  async paint(sample: VideoSample, canvas: OffscreenCanvas): Promise<void> {
    const { rotation, flip, hasAlpha } = sample;
    const context = contextOf(canvas, hasAlpha === true);
    const pixels = isPlanar(sample) && !flip && (await this.readPixels(sample));
    if (!pixels) {
      // A film with transparency would let the canvas's last frame show through.
      if (hasAlpha) context.clearRect(0, 0, canvas.width, canvas.height);
      sample.drawWithFit(context, { fit: 'fill' });
    } else if (rotation === 0 && pixels.width === canvas.width && pixels.height === canvas.height) {
      context.putImageData(pixels, 0, 0);
    } else {
      this.unturned ??= new OffscreenCanvas(pixels.width, pixels.height);
      contextOf(this.unturned).putImageData(pixels, 0, 0);
      const { width, height } = canvas;
      const [across, down] = rotation % 180 === 0 ? [width, height] : [height, width];
      context.setTransform(new DOMMatrix().translate(width / 2, height / 2).rotate(rotation));
      context.drawImage(this.unturned, -across / 2, -down / 2, across, down);
      context.resetTransform();
    }
  }

  /** Null in a browser that hands out a frame only as it was decoded. */
  private async readPixels(sample: VideoSample): Promise<ImageData | null> {
    const { width, height } = sample.visibleRect;
    const frame = sample.toVideoFrame();
    try {
      if (frame.allocationSize({ format: 'RGBA' }) !== width * height * 4) return null;
      if (this.pixels?.width !== width || this.pixels.height !== height) {
        this.pixels = new ImageData(width, height);
        this.unturned = undefined;
      }
      await frame.copyTo(this.pixels.data, { format: 'RGBA' });
      return this.pixels;
    } finally {
      frame.close();
    }
  }
}
