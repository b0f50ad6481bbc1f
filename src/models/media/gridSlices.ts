import type { PixelRect } from '@/storage/media/output/imagePlan';
import { runMediaJob } from './runMediaJob';

/** The cells of a grid, row by row. Pixels beyond the last whole cell belong to none. */
export function gridSliceRects(width: number, height: number, rows: number, cols: number): PixelRect[] {
  const [w, h] = [Math.floor(width / cols), Math.floor(height / rows)];
  return Array.from({ length: rows * cols }, (_, cell) => ({
    x: (cell % cols) * w,
    y: Math.floor(cell / cols) * h,
    w,
    h,
  }));
}

export function cropImageRect(image: Blob, rect: PixelRect): Promise<Blob> {
  return runMediaJob('crop', { image, rect });
}
