import type { Size } from '@/canvas/model/records';
import type { SliceGridState, SliceItem } from '@/canvas/view/modes/sliceGridStore';

/** How the card at this depth (0 is the nearest) fans out behind the main picture. */
export function stackedCardStyle(depth: number, { width, height }: Size) {
  const degrees = 5 * (depth + 1);
  const angle = (degrees * Math.PI) / 180;
  const turnedHeight = width * Math.sin(angle) + height * Math.cos(angle);
  const turnedWidth = width * Math.cos(angle) + height * Math.sin(angle);
  const scale = turnedHeight > 0 ? Math.min(1, (0.9 * height) / turnedHeight) : 0.9;
  const x = width / 2 - (scale * turnedWidth) / 2 + 0.6 * height * Math.tan(angle);
  const y = (-(height - scale * turnedHeight) / 2) * 0.9;
  return {
    transform: `translate(${x.toFixed(2)}px, ${y.toFixed(2)}px) rotate(${degrees}deg) scale(${scale.toFixed(4)})`,
    zIndex: -(depth + 1),
    opacity: 1 - 0.16 * depth,
  };
}

function fractions(sizes: number[]): string {
  const sum = sizes.reduce((total, size) => total + size, 0);
  return sizes.map(size => `${(size / sum).toFixed(4)}fr`).join(' ');
}

/** Free slices take their widths from the first row and their heights from the first column. */
export function sliceTracks({ items, config: { rows, cols }, isFreeSlice }: SliceGridState) {
  if (!isFreeSlice)
    return { gridTemplateColumns: `repeat(${cols}, 1fr)`, gridTemplateRows: `repeat(${rows}, 1fr)` };
  return {
    gridTemplateColumns: fractions(Array.from({ length: cols }, (_, col) => items[col]?.rect.w ?? 1)),
    gridTemplateRows: fractions(Array.from({ length: rows }, (_, row) => items[row * cols]?.rect.h ?? 1)),
  };
}

/** The size of each cell in pixels of the source. A slice that was moved may have another. */
export const sliceCells = ({ items, config: { cols } }: SliceGridState): Size[] =>
  items.map((_, at) => ({
    width: items[at % cols]?.rect.w ?? 1,
    height: items[at - (at % cols)]?.rect.h ?? 1,
  }));

/** Places the whole source so that this part of it fills the cell, cropped as the merged picture will be. */
export function sliceCrop(rect: SliceItem['rect'], source: Size, cell: Size) {
  const scale = Math.max(cell.width / rect.w, cell.height / rect.h);
  const [w, h] = [cell.width / scale, cell.height / scale];
  const [x, y] = [rect.x + (rect.w - w) / 2, rect.y + (rect.h - h) / 2];
  const percent = (share: number) => `${share * 100}%`;
  return {
    width: percent(source.width / w),
    height: percent(source.height / h),
    left: percent(-x / w),
    top: percent(-y / h),
    objectFit: 'fill',
  } as const;
}
