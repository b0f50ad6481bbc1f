import type { Size } from '@/canvas/model/records';
import type { PixelRect } from '@/storage/media/output/imagePlan';

const smallestSide = 12;

export const focusRatios = [
  [1, 1],
  [4, 3],
  [3, 4],
  [16, 9],
  [9, 16],
] as const;

export const isUsableBox = ({ w, h }: PixelRect) => w >= smallestSide && h >= smallestSide;

/** The largest box of a ratio inside this one, around the same centre. */
export function shrunkToRatio(box: PixelRect, ratio: number): PixelRect {
  const [w, h] = [Math.min(box.w, box.h * ratio), Math.min(box.h, box.w / ratio)];
  return { x: box.x + (box.w - w) / 2, y: box.y + (box.h - h) / 2, w, h };
}

/** The pixels under a box that was drawn on a picture covering `shown`. */
export function sourceRectOf(box: PixelRect, shown: Size, picture: Size): PixelRect {
  const scale = Math.max(shown.width / picture.width, shown.height / picture.height);
  const along = (start: number, length: number, side: keyof Size) => {
    const pixels = Math.max(1, Math.min(Math.round(length / scale), picture[side]));
    const from = Math.round(picture[side] / 2 + (start - shown[side] / 2) / scale);
    return [Math.max(0, Math.min(from, picture[side] - pixels)), pixels] as const;
  };
  const [[x, w], [y, h]] = [along(box.x, box.w, 'width'), along(box.y, box.h, 'height')];
  return { x, y, w, h };
}
