import type { CanvasSize } from './project';

/** What H.264 takes up to the level that players and encoders know, whichever way the picture is turned. */
const MAX_SIDE = 4096;
const MAX_PIXELS = 4096 * 2304;

/** The size itself, or the largest of its shape that an MP4 file can hold. */
export function fitEncoder(size: CanvasSize): CanvasSize {
  const { width, height } = size;
  const scale = Math.min(MAX_SIDE / Math.max(width, height), Math.sqrt(MAX_PIXELS / (width * height)));
  if (scale >= 1) return size;
  const side = (length: number) => Math.max(2, 2 * Math.floor((length * scale) / 2));
  return { width: side(width), height: side(height) };
}
