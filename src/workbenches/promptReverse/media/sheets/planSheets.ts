import { clamp } from '@/common/numbers';
import { PromptReverseError } from '../../asking/reverseError';
import type { ExtractedFrame } from '../bridge';

/** The layout of a kind of sheets. All lengths are in pixels. */
export interface SheetLayout {
  cellWidth: number;
  minImageHeight: number;
  maxImageHeight: number;
  /** The height of the strip under each picture. */
  labelHeight: number;
  columns: number;
  rowsPerSheet: number;
  jpegQuality: number;
  /** Whether the manifest names the attached picture that shows a frame. */
  attachImageNumber?: boolean;
  /** The place of the label in its strip. */
  labelOffset?: { x: number; y: number };
}

/** Tells the model which cell of which sheet shows which moment. */
export interface FrameManifestEntry {
  sheet_number: number;
  /** The cell's number, from 1. */
  cell: number;
  frame_number: number;
  timestamp_ms: number;
  sequence_order?: number;
  attached_image_number?: number;
}

export interface SheetPlan {
  width: number;
  height: number;
  cellWidth: number;
  imageHeight: number;
  labelHeight: number;
  columns: number;
  rows: number;
  background: string;
  labelOffset?: { x: number; y: number };
  cells: { x: number; y: number; frame: ExtractedFrame; label: string }[];
  manifest: FrameManifestEntry[];
}

/** The layout for movement: many small frames in order, since movement shows between neighbours. */
export const motionLayout: SheetLayout = {
  cellWidth: 320,
  minImageHeight: 180,
  maxImageHeight: 426,
  labelHeight: 26,
  columns: 4,
  rowsPerSheet: 4,
  jpegQuality: 0.8,
  attachImageNumber: true,
};

/** The layout for acting: fewer and larger frames, on which faces and hands can be seen. */
export const performanceLayout: SheetLayout = {
  cellWidth: 480,
  minImageHeight: 270,
  maxImageHeight: 640,
  labelHeight: 26,
  columns: 3,
  rowsPerSheet: 3,
  jpegQuality: 0.85,
};

const frameLabel = (number: number, ms: number) =>
  `F${String(number).padStart(2, '0')}  ${(ms / 1000).toFixed(2)}s`;

type Cells = Pick<
  SheetPlan,
  'cellWidth' | 'imageHeight' | 'labelHeight' | 'columns' | 'background' | 'labelOffset'
>;

/** Places frames in rows on one sheet, each under its number. */
function placeFrames(
  frames: readonly { frame: ExtractedFrame; number: number }[],
  sheetNumber: number,
  cells: Cells,
): SheetPlan {
  const { cellWidth, columns } = cells;
  const rowHeight = cells.imageHeight + cells.labelHeight;
  const rows = Math.ceil(frames.length / columns);
  return {
    ...cells,
    rows,
    width: columns * cellWidth,
    height: rows * rowHeight,
    cells: frames.map(({ frame, number }, position) => ({
      x: (position % columns) * cellWidth,
      y: Math.floor(position / columns) * rowHeight,
      frame,
      label: frameLabel(number, frame.tsMs),
    })),
    manifest: frames.map(({ frame, number }, position) => ({
      sheet_number: sheetNumber,
      cell: position + 1,
      frame_number: number,
      timestamp_ms: frame.tsMs,
    })),
  };
}

/** Places all frames in order of time, on as many sheets as needed. */
export function planSheets(frames: readonly ExtractedFrame[], layout: SheetLayout) {
  const { cellWidth, labelHeight, columns, rowsPerSheet, jpegQuality, labelOffset } = layout;
  const [first] = frames;
  const shape = first ? first.height / Math.max(first.width, 1) : 1;
  const imageHeight = clamp(Math.round(cellWidth * shape), layout.minImageHeight, layout.maxImageHeight);
  const cells = { cellWidth, imageHeight, labelHeight, columns, labelOffset, background: '#090b10' };
  const perSheet = columns * rowsPerSheet;
  const numbered = frames.map((frame, index) => ({ frame, number: index + 1 }));
  const sheets = Array.from({ length: Math.ceil(frames.length / perSheet) }, (_, sheet) =>
    placeFrames(numbered.slice(sheet * perSheet, (sheet + 1) * perSheet), sheet + 1, cells),
  );
  const manifest = sheets
    .flatMap(sheet => sheet.manifest)
    .map(
      (entry): FrameManifestEntry => ({
        ...entry,
        sequence_order: entry.frame_number,
        ...(layout.attachImageNumber && { attached_image_number: entry.sheet_number }),
      }),
    );
  return { sheets, manifest, jpegQuality };
}

function windowCell({ width, height }: ExtractedFrame) {
  const shape = width / Math.max(height, 1);
  if (shape < 0.85) return { cellWidth: 180, imageHeight: 320 };
  return shape > 1.3 ? { cellWidth: 320, imageHeight: 180 } : { cellWidth: 240, imageHeight: 240 };
}

/** Places at most `count` frames of a window on one sheet, numbered as in the whole run. */
export function planWindowSheet(frames: readonly ExtractedFrame[], count: number): SheetPlan {
  const [first] = frames;
  if (!first) throw new PromptReverseError('VIDEO_FRAME_EXTRACT_FAILED', '分析时间段没有可用关键帧。');
  const shown = frames.slice(0, Math.max(1, count));
  return placeFrames(
    shown.map(frame => ({ frame, number: frame.index + 1 })),
    1,
    { ...windowCell(first), labelHeight: 28, columns: shown.length === 1 ? 1 : 2, background: '#111318' },
  );
}
