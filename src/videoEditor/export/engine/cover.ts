import { clamp } from '../../model/numbers';
import type { CanvasSize } from '../../model/project';
import type { MediaTime } from '../../model/time';

/** A cover time changes only what the first frame shows. */
export function coverFrameTime({
  index,
  frameCount,
  ticksPerFrame,
  coverTime,
}: {
  index: number;
  frameCount: number;
  ticksPerFrame: MediaTime;
  coverTime?: MediaTime;
}): MediaTime {
  if (index > 0 || coverTime === undefined) return index * ticksPerFrame;
  return clamp(coverTime, 0, (frameCount - 1) * ticksPerFrame);
}

/** The picture fills the frame, cut around its centre. */
export async function composeCoverFrame({
  image,
  width,
  height,
}: CanvasSize & { image: Blob }): Promise<OffscreenCanvas> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('封面画布创建失败');
  const bitmap = await createImageBitmap(image).catch(cause => {
    throw new Error('封面图片无法读取，请换一张', { cause });
  });
  const scale = Math.max(width / bitmap.width, height / bitmap.height);
  const [drawnWidth, drawnHeight] = [bitmap.width * scale, bitmap.height * scale];
  context.fillStyle = '#000';
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(bitmap, (width - drawnWidth) / 2, (height - drawnHeight) / 2, drawnWidth, drawnHeight);
  bitmap.close();
  return canvas;
}
