import { clipTimeToSourceTime, type Retime } from '../../../model/retime';
import { type MediaTime, TICKS_PER_SECOND } from '../../../model/time';
import type { PixelSpan } from '../../view/TimelineView';

export const FILMSTRIP_MIN_TILE_WIDTH = 32;
export const FILMSTRIP_MAX_SEGMENTS = 400;

export function tileWidthFor(trackHeight: number, aspect: number): number {
  return Math.max(
    FILMSTRIP_MIN_TILE_WIDTH,
    trackHeight * (Number.isFinite(aspect) && aspect > 0 ? aspect : 16 / 9),
  );
}

/** The segments of a block that lie in `visible`, each with the time of the source that it shows. */
export function computeFilmstripTiles(block: {
  elementWidth: number;
  tileWidth: number;
  pixelsPerSecond: number;
  trimStart: MediaTime;
  retime?: Retime;
  visible: PixelSpan;
}) {
  const { elementWidth, tileWidth, pixelsPerSecond, trimStart, retime, visible } = block;
  if (elementWidth <= 0 || pixelsPerSecond <= 0) return [];
  const count = Math.min(Math.ceil(elementWidth / tileWidth), FILMSTRIP_MAX_SEGMENTS);
  const width = elementWidth / count;
  const span = clipTimeToSourceTime({ clipTime: width / pixelsPerSecond, retime });
  // Times are taken from a grid, or every step of a zoom or a trim would ask for frames that nobody has decoded.
  const grid = 2 ** Math.floor(Math.log2(span / 2));
  const segments: { index: number; left: number; width: number; sourceSeconds: number }[] = [];
  for (
    let index = Math.floor(visible.left / width);
    index < count && index * width < visible.right;
    index++
  ) {
    const sourceSeconds = Math.ceil((trimStart / TICKS_PER_SECOND + index * span) / grid) * grid;
    segments.push({ index, left: index * width, width, sourceSeconds });
  }
  return segments;
}
