import type { Point } from '@/canvas/model/records';
import type { PixelSize } from '@/storage/media/naturalSize';
import {
  clipToSize,
  type FractionRect,
  type PixelBounds,
  padRect,
  toPixelRect,
} from '@/storage/media/pixels/geometry';
import type { CutoutPrompt } from './records';

/** The place in which an element is searched, in pixels. */
export interface SearchWindow {
  /** The box around the element. Everything outside is background. */
  box: PixelBounds;
  /** The box with its surroundings, which show the background's colours. */
  window: PixelBounds;
  /** A point that certainly belongs to the element. */
  seed?: Point;
  /**
   * Whether the box is that of a known object. Otherwise it is a guess, and anything that runs over its edges isn't an
   * element in it.
   */
  isKnown: boolean;
}

const guessedSides = [0.22, 0.4, 0.7];
export const guessCount = guessedSides.length;

const contains = ({ x, y, width, height }: PixelBounds, point: Point) =>
  point.x >= x && point.y >= y && point.x < x + width && point.y < y + height;

const around = (box: PixelBounds, size: PixelSize) => clipToSize(padRect(box, size, 0.15), size);

const areaOf = ({ width, height }: PixelBounds) => width * height;

/**
 * The windows for a prompt: the drawn box, or the objects at a point, the smallest first. Without known objects,
 * guesses of growing size around the point.
 */
export function searchWindows(
  prompt: CutoutPrompt,
  objects: readonly FractionRect[] | undefined,
  size: PixelSize,
): SearchWindow[] {
  if ('box' in prompt) {
    const box = clipToSize(toPixelRect(prompt.box, size), size);
    return [{ box, window: around(box, size), isKnown: true }];
  }
  const seed = { x: prompt.point.x * size.width, y: prompt.point.y * size.height };
  const boxes = objects
    ? objects
        .map(object => clipToSize(padRect(toPixelRect(object, size), size, 0.03), size))
        .filter(box => contains(box, seed))
        .sort((a, b) => areaOf(a) - areaOf(b))
        .slice(0, 2)
    : guessedSides.map(share => {
        const side = Math.round(share * Math.min(size.width, size.height));
        const [x, y] = [Math.round(seed.x - side / 2), Math.round(seed.y - side / 2)];
        return clipToSize({ x, y, width: side, height: side }, size);
      });
  return boxes.map(box => ({ box, seed, window: around(box, size), isKnown: objects !== undefined }));
}
