import type { CanvasSize } from './project';

/** The limits of H.264 up to the level that players and encoders know, whichever way the picture is turned. */
const MAX_SIDE = 4096;
/** It counts blocks, and one that the picture fills in part counts whole. */
const BLOCK = 16;
const MAX_BLOCKS = 36864;

const even = (length: number) => Math.max(2, 2 * Math.floor(length / 2));
const blocksAlong = (side: number) => Math.ceil(side / BLOCK);

/** Whether an MP4 file can hold pictures of that size. */
export const isEncodable = ({ width, height }: CanvasSize): boolean =>
  Math.max(width, height) <= MAX_SIDE && blocksAlong(width) * blocksAlong(height) <= MAX_BLOCKS;

/** The size itself, or the largest of its shape that an MP4 file can hold. */
export function fitEncoder(size: CanvasSize): CanvasSize {
  const longest = Math.max(size.width, size.height);
  let fitted = size;
  for (let side = MAX_SIDE; !isEncodable(fitted); side -= 2)
    fitted = { width: even((size.width * side) / longest), height: even((size.height * side) / longest) };
  return fitted;
}

/** The side that was just typed, as far as an MP4 file can hold it, and the other one, which gives way to it. */
export function fitTypedSide(typed: number, other: number): [typed: number, other: number] {
  const side = Math.min(typed, MAX_SIDE);
  const room = Math.min(MAX_SIDE, BLOCK * Math.floor(MAX_BLOCKS / blocksAlong(side)));
  return [side, Math.min(other, room)];
}
