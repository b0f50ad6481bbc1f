import type { CropRect } from '../model/elements';
import { clamp } from '../model/numbers';
import type { Size } from './points';

export const FULL_CROP_RECT: CropRect = { x: 0, y: 0, width: 1, height: 1 };

/** The smallest share of the source's width or height that a drag or an aspect leaves. */
export const MIN_CROP_SIZE = 0.05;

export type CropHandle =
  'move' | 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right' | 'left' | 'right' | 'top' | 'bottom';

export function isFullCropRect({ rect }: { rect: CropRect }): boolean {
  return rect.x <= 0 && rect.y <= 0 && rect.width >= 1 && rect.height >= 1;
}

/** Moved into the unit square, and cut to it only where it is larger. */
export function normalizeCropRect({ rect }: { rect: CropRect }): CropRect {
  const width = clamp(rect.width, 0, 1);
  const height = clamp(rect.height, 0, 1);
  const inside = (start: number, size: number) => Math.max(0, start + size <= 1 ? start : 1 - size);
  return { x: inside(rect.x, width), y: inside(rect.y, height), width, height };
}

/** The aspect that a rect needs, in shares of the source, for its pixels to have `pixelAspect`. */
export function toNormalizedAspect({
  pixelAspect,
  sourceAspect,
}: {
  pixelAspect: number;
  sourceAspect: number;
}): number {
  return pixelAspect / sourceAspect;
}

/** The crop in whole pixels, at least one, and never outside the source. */
export function cropPixelRect({
  rect,
  sourceWidth,
  sourceHeight,
}: {
  rect: CropRect;
  sourceWidth: number;
  sourceHeight: number;
}): { sx: number; sy: number; sw: number; sh: number } {
  const { x, y, width, height } = normalizeCropRect({ rect });
  const sx = clamp(Math.round(x * sourceWidth), 0, sourceWidth - 1);
  const sy = clamp(Math.round(y * sourceHeight), 0, sourceHeight - 1);
  return {
    sx,
    sy,
    sw: clamp(Math.round(width * sourceWidth), 1, sourceWidth - sx),
    sh: clamp(Math.round(height * sourceHeight), 1, sourceHeight - sy),
  };
}

const sizeOfAspect = (width: number, k: number): Size => ({ width, height: width / k });

/** The size of aspect `k` that covers the given one, within the source and not below the minimum. */
export function fitCropSizeToAspect({ width, height, k }: Size & { k: number }): Size {
  const covering = Math.max(width, height * k);
  // An aspect so extreme that the minimum wouldn't fit gives up the minimum, not the source's edge.
  return sizeOfAspect(Math.min(Math.max(covering, MIN_CROP_SIZE, MIN_CROP_SIZE * k), 1, k), k);
}

export function centerCropRect({ cx, cy, width, height }: Size & { cx: number; cy: number }): CropRect {
  return { x: clamp(cx - width / 2, 0, 1 - width), y: clamp(cy - height / 2, 0, 1 - height), width, height };
}

/** The largest rect of that aspect inside the given one, around the same centre. */
export function fitCropRectToAspect({
  rect,
  normalizedAspect: k,
}: {
  rect: CropRect;
  normalizedAspect: number;
}): CropRect {
  const { x, y, width, height } = normalizeCropRect({ rect });
  const size = fitCropSizeToAspect({ ...sizeOfAspect(Math.min(width, height * k), k), k });
  return centerCropRect({ cx: x + width / 2, cy: y + height / 2, ...size });
}

/** One axis of a rect whose handle is dragged. */
interface AxisDrag {
  isDragged: boolean;
  size: number;
  /** How large it may become before it leaves the source. */
  room: number;
  /** Where it starts at a size: the far edge stays, or the centre when neither edge is dragged. */
  startAt(size: number): number;
}

function dragAxis(
  start: number,
  size: number,
  delta: number,
  movesStart: boolean,
  movesEnd: boolean,
): AxisDrag {
  const end = start + size;
  const sized = (wanted: number, room: number) => ({
    isDragged: true,
    size: clamp(wanted, MIN_CROP_SIZE, room),
    room,
  });
  if (movesStart) return { ...sized(size - delta, end), startAt: fitted => end - fitted };
  if (movesEnd) return { ...sized(size + delta, 1 - start), startAt: () => start };
  return { isDragged: false, size, room: 1, startAt: fitted => start + (size - fitted) / 2 };
}

function lockToAspect(across: AxisDrag, down: AxisDrag, k: number): Size {
  const withinRoom = (width: number) => sizeOfAspect(Math.min(width, across.room, down.room * k), k);
  if (across.isDragged && down.isDragged) {
    return withinRoom(fitCropSizeToAspect({ width: across.size, height: down.size, k }).width);
  }
  return fitCropSizeToAspect({ ...withinRoom(across.isDragged ? across.size : down.size * k), k });
}

/** `rect` is the one from the start of the drag; the deltas are the movement since, in shares of the source. */
export function dragCropRect({
  rect,
  handle,
  deltaX,
  deltaY,
  normalizedAspect = null,
}: {
  rect: CropRect;
  handle: CropHandle;
  deltaX: number;
  deltaY: number;
  normalizedAspect?: number | null;
}): CropRect {
  if (handle === 'move')
    return normalizeCropRect({ rect: { ...rect, x: rect.x + deltaX, y: rect.y + deltaY } });

  const across = dragAxis(rect.x, rect.width, deltaX, handle.endsWith('left'), handle.endsWith('right'));
  const down = dragAxis(rect.y, rect.height, deltaY, handle.startsWith('top'), handle.startsWith('bottom'));
  const { width, height } = normalizedAspect
    ? lockToAspect(across, down, normalizedAspect)
    : { width: across.size, height: down.size };
  return normalizeCropRect({ rect: { x: across.startAt(width), y: down.startAt(height), width, height } });
}
