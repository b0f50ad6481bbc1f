import type { Size } from '@/canvas/model/records';
import type { SliceGridState, SliceItem } from '@/canvas/view/modes/sliceGridStore';
import { fitOutputSize, type ImageOutputJob, type PixelRect } from '@/storage/media/output/imagePlan';

/** Where the user has put cut lines, in percent of the picture's height and width. */
export interface CutLines {
  horizontal: number[];
  vertical: number[];
}

export function sliceItemsOf(rects: PixelRect[]): SliceItem[] {
  const now = Date.now();
  return rects.map((rect, index) => ({ id: `slice-${now}-${index}`, rect }));
}

/** Lines that fall on the same pixel count once, so no cell is empty. */
function spansBetween(percents: number[], length: number) {
  const edges = [
    ...new Set([0, ...percents.map(percent => Math.round((percent / 100) * length)), length]),
  ].sort((a, b) => a - b);
  return edges.slice(0, -1).map((start, at) => ({ start, length: (edges[at + 1] ?? start) - start }));
}

/** The cells between cut lines, row by row. */
export function freeSliceGrid({ horizontal, vertical }: CutLines, { width, height }: Size) {
  const [rows, columns] = [spansBetween(horizontal, height), spansBetween(vertical, width)];
  const rects = rows.flatMap(row =>
    columns.map(column => ({ x: column.start, y: row.start, w: column.length, h: row.length })),
  );
  return { items: sliceItemsOf(rects), config: { rows: rows.length, cols: columns.length } };
}

/** The nodes whose pictures are in these cells. */
export const sliceLineage = (nodeId: string, items: SliceItem[]) => [
  ...new Set([nodeId, ...items.flatMap(item => item.replaceNodeId ?? [])]),
];

const sum = (lengths: number[]) => lengths.reduce((total, length) => total + length, 0);

/** How the cells, in their present order, become one picture. Replacements are the job's extra pictures. */
export function mergePlan({ items, config: { cols } }: Pick<SliceGridState, 'items' | 'config'>) {
  const widths = items.slice(0, cols).map(({ rect }) => rect.w);
  const heights = items.filter((_, at) => at % cols === 0).map(({ rect }) => rect.h);
  const { width, height, scale } = fitOutputSize(sum(widths), sum(heights));
  // Whole pixels of the output: a cell that ended inside one would leave a seam.
  const edge = (lengths: number[], count: number) => Math.round(sum(lengths.slice(0, count)) * scale);
  const extraSources = [...new Set(items.flatMap(item => item.replaceSrc ?? []))];
  const pieces = items.map(({ rect, replaceSrc }, at) => {
    const [column, row] = [at % cols, Math.floor(at / cols)];
    const [x, y] = [edge(widths, column), edge(heights, row)];
    const dest = { x, y, w: edge(widths, column + 1) - x, h: edge(heights, row + 1) - y };
    return replaceSrc ? { source: extraSources.indexOf(replaceSrc) + 1, dest } : { source: 0, rect, dest };
  });
  const job: ImageOutputJob = { width, height, pieces, type: 'image/png' };
  return { job, extraSources };
}
