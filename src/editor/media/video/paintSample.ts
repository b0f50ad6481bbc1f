import type { VideoSample } from 'mediabunny';

/** Upright, and over the whole canvas. Without a GPU this costs several times what decoding the frame did. */
export function paintSample(sample: VideoSample, canvas: OffscreenCanvas): void {
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Error('无法获取视频画面的 2D 上下文');
  // A film with transparency would let the canvas's last frame show through.
  if (sample.hasAlpha) context.clearRect(0, 0, canvas.width, canvas.height);
  sample.drawWithFit(context, { fit: 'fill' });
}
