import type { PixelSize } from '@/storage/media/naturalSize';
import type { ImageOutputJob, PixelRect } from '@/storage/media/output/imagePlan';
import { backgrounds, type Collage, type CollagePicture, gridRatios } from './records';

/** The cells for a grid of this size. Pictures that a smaller grid hides return with the next larger one. */
export const resizeCells = (cells: Collage['cells'], gridSize: number): Collage['cells'] =>
  Array.from({ length: Math.max(cells.length, gridSize ** 2) }, (_, at) => cells[at] ?? null);

export const shownCells = ({ cells, gridSize }: Pick<Collage, 'cells' | 'gridSize'>): Collage['cells'] =>
  cells.slice(0, gridSize ** 2);

/** Swaps two cells. */
export function moveCell(cells: Collage['cells'], from: number, to: number): Collage['cells'] {
  return cells.map((cell, at) => (at === from ? cells[to] : at === to ? cells[from] : cell) ?? null);
}

/** The chosen cell, else the first empty one. Nothing when all are taken. */
export function cellToFill(cells: Collage['cells'], chosen: number | undefined): number | undefined {
  if (chosen !== undefined && chosen < cells.length) return chosen;
  const empty = cells.indexOf(null);
  return empty < 0 ? undefined : empty;
}

/** The number of pictures that still fit. The chosen cell counts, even if another picture fills it. */
export const roomInCells = (cells: Collage['cells'], chosen: number | undefined): number =>
  cells.filter((picture, at) => !picture || at === chosen).length;

export function gridOutputSize({ resolution, ratio }: Pick<Collage, 'resolution' | 'ratio'>): PixelSize {
  const shape = gridRatios[ratio];
  return shape >= 1
    ? { width: resolution, height: Math.round(resolution / shape) }
    : { width: Math.round(resolution * shape), height: resolution };
}

/** The place of each cell in the result. */
export function cellRects({ width, height }: PixelSize, gridSize: number): PixelRect[] {
  const gap = Math.max(12, Math.round(0.012 * Math.min(width, height)));
  const side = (length: number) => Math.floor((length - 2 * gap - gap * (gridSize - 1)) / gridSize);
  const [w, h] = [side(width), side(height)];
  return Array.from({ length: gridSize ** 2 }, (_, at) => ({
    x: gap + (at % gridSize) * (w + gap),
    y: gap + Math.floor(at / gridSize) * (h + gap),
    w,
    h,
  }));
}

/** The pictures of the result and the job that draws them; nothing while all cells are empty. */
export function planGrid(collage: Collage): { pictures: CollagePicture[]; job: ImageOutputJob } | undefined {
  const size = gridOutputSize(collage);
  const rects = cellRects(size, collage.gridSize);
  const filled = collage.cells.flatMap((picture, at) => {
    const dest = rects[at];
    return picture && dest ? [{ picture, dest }] : [];
  });
  if (filled.length === 0) return undefined;
  return {
    pictures: filled.map(({ picture }) => picture),
    job: {
      ...size,
      type: 'image/png',
      background: backgrounds[collage.background].color,
      pieces: filled.map(({ dest }, source) => ({ source, dest })),
    },
  };
}
