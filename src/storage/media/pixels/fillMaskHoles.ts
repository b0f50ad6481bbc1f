import type { PixelSize } from '../naturalSize';
import type { Mask } from './masks';

/** Pixels of one kind that hang together along their edges, not over corners. */
interface Area {
  pixels: number;
  touchesBorder: boolean;
  /** The area that this one has turned out to be a part of. */
  partOf?: Area;
}

/** Equal pixels side by side in one row. */
interface Run {
  start: number;
  end: number;
  isSet: boolean;
  area: Area;
}

function wholeOf(part: Area): Area {
  let area = part;
  while (area.partOf) {
    // Shortens the way for the next search.
    if (area.partOf.partOf) area.partOf = area.partOf.partOf;
    area = area.partOf;
  }
  return area;
}

function join(a: Run, b: Run) {
  const [kept, dropped] = [wholeOf(a.area), wholeOf(b.area)];
  if (kept === dropped) return;
  dropped.partOf = kept;
  kept.pixels += dropped.pixels;
  kept.touchesBorder ||= dropped.touchesBorder;
}

/** All runs of a mask, with their areas; a flood would have to remember single pixels. */
function findRuns(mask: Uint8Array, { width, height }: PixelSize): Run[] {
  const runs: Run[] = [];
  let rowAbove: Run[] = [];
  for (let y = 0; y < height; y++) {
    const row: Run[] = [];
    const rowStart = y * width;
    const rowEnd = rowStart + width;
    // The first run above that reaches as far as the current one.
    let above = 0;
    for (let start = rowStart, end = start; start < rowEnd; start = end) {
      const isSet = Boolean(mask[start]);
      while (end < rowEnd && Boolean(mask[end]) === isSet) end++;
      const touchesBorder = y === 0 || y === height - 1 || start === rowStart || end === rowEnd;
      const run = { start, end, isSet, area: { pixels: end - start, touchesBorder } };
      for (let next = rowAbove[above]; next && next.start + width < end; next = rowAbove[above]) {
        if (next.isSet === isSet) join(next, run);
        // A run that reaches further also lies above the next one.
        if (next.end + width > end) break;
        above++;
      }
      row.push(run);
      runs.push(run);
    }
    rowAbove = row;
  }
  return runs;
}

/** Closes holes that are small beside the largest set area. A mask without any set pixel comes back itself. */
export function fillMaskHoles(
  mask: Mask,
  width: number,
  height: number,
  { maxHoleRatioOfLargest = 0.25 } = {},
): Mask {
  const runs = findRuns(mask, { width, height });
  let largest = 0;
  for (const { isSet, area } of runs) if (isSet) largest = Math.max(largest, wholeOf(area).pixels);
  if (largest === 0) return mask;
  const filled = new Uint8Array(mask);
  for (const { start, end, isSet, area } of runs) {
    const { pixels, touchesBorder } = wholeOf(area);
    if (!isSet && !touchesBorder && pixels <= largest * maxHoleRatioOfLargest) filled.fill(255, start, end);
  }
  return filled;
}

/** Takes away set areas that are small beside the largest one. */
export function dropSmallAreas(
  mask: Mask,
  width: number,
  height: number,
  { minPixels = 4, minRatioOfLargest = 0.05 } = {},
): Mask {
  const areas = findRuns(mask, { width, height }).filter(({ isSet }) => isSet);
  const largest = areas.reduce((most, { area }) => Math.max(most, wholeOf(area).pixels), 0);
  const least = Math.max(minPixels, largest * minRatioOfLargest);
  const kept = new Uint8Array(mask);
  for (const { start, end, area } of areas) if (wholeOf(area).pixels < least) kept.fill(0, start, end);
  return kept;
}
