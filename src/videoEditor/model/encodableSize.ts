import type { CanvasSize } from './project';

/** The limits of H.264 up to the level that players and encoders know, whichever way the picture is turned. */
const MAX_SIDE = 4096;
const MAX_PIXELS = 4096 * 2304;

const even = (length: number) => Math.max(2, 2 * Math.floor(length / 2));

/** The size itself, or the largest of its shape that an MP4 file can hold. */
export function fitEncoder(size: CanvasSize): CanvasSize {
  const { width, height } = size;
  const scale = Math.min(MAX_SIDE / Math.max(width, height), Math.sqrt(MAX_PIXELS / (width * height)));
  if (scale >= 1) return size;
  return { width: even(width * scale), height: even(height * scale) };
}

/** The side that was just typed, as far as an MP4 file can hold it, and the other one, which gives way to it. */
export function fitTypedSide(typed: number, other: number): [typed: number, other: number] {
  const side = Math.min(typed, MAX_SIDE);
  const room = Math.min(MAX_SIDE, MAX_PIXELS / side);
  return [side, other <= room ? other : even(room)];
}
