import { isImporting } from '@/canvas/model/leftImports';
import { fitMediaNodeSize, normalizeMediaSize, sizeOrdered, soundNodeSize } from '@/canvas/model/mediaSize';
import { hasMadeMedia } from '@/canvas/model/nodeContent';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { chooseBody, isGridOpen } from '../body/bodyRules';

const usualCell = { width: 300, height: 300 };
const gap = 8;

function gridSize(cell: Size, count: number): Size {
  const span = (side: number, cells: number) => side * cells + gap * (cells - 1) + 2 * gap;
  return { width: span(cell.width, Math.min(2, count)), height: span(cell.height, Math.ceil(count / 2)) };
}

/** A slice keeps the size that it was given for as long as its picture has the slice's shape. */
function sizeForPixels({ width, height }: Size, mediaBox: unknown): Size {
  if (isRecord(mediaBox)) {
    const ratio = Number(mediaBox.sourceWidth) / Number(mediaBox.sourceHeight);
    const hasItsShape = Math.abs(width / height - ratio) <= 0.02 * ratio;
    if (hasItsShape) return normalizeMediaSize(Number(mediaBox.width), Number(mediaBox.height));
  }
  return fitMediaNodeSize(width, height);
}

/**
 * A node that waits for its run's result has the shape that was ordered, so that nothing jumps when the result arrives.
 */
function awaitedSize(data: CanvasNodeData): Size | undefined {
  const isPicture = data.mode === 'IMAGE' || data.mode === 'VIDEO';
  const isAwaited = data.status === 'loading' && isPicture && !hasMadeMedia(data) && !isImporting(data);
  return isAwaited ? sizeOrdered(data) : undefined;
}

function wantedSize(data: CanvasNodeData, now: Size, pixels: Size | undefined): Size | undefined {
  const body = chooseBody(data);
  const awaited = awaitedSize(data);
  if (body === 'loading') return awaited;
  if (body !== 'media') return undefined;
  if (data.audio && !data.video) {
    const isUntouched = now.width === 300 && [220, 250, 300].includes(now.height);
    return isUntouched ? soundNodeSize : undefined;
  }
  const { images = [] } = data;
  const isEmptyGrid = !images.some(Boolean) && isGridOpen(data);
  const shown = pixels ? sizeForPixels(pixels, data.mediaBox) : isEmptyGrid ? usualCell : undefined;
  const one = awaited ?? shown;
  return one && isGridOpen(data) ? gridSize(one, images.length) : one;
}

/**
 * The size that a node must take for a medium of so many pixels; nothing when it is right as it is. Thumbnail and
 * original round differently, and a pixel of difference would move nodes and save the project at every zoom.
 */
export function correctedNodeSize(data: CanvasNodeData, now: Size, pixels?: Size): Size | undefined {
  const wanted = wantedSize(data, now, pixels);
  if (!wanted) return undefined;
  return Math.abs(wanted.width - now.width) > 1 || Math.abs(wanted.height - now.height) > 1
    ? wanted
    : undefined;
}

const usualRatios = ['1:1', '4:3', '3:4', '3:2', '2:3', '16:9', '9:16', '21:9', '5:4', '4:5', '2:1', '1:2'];

/** The usual name of a medium's shape, such as "16:9"; nothing for a shape that has none. */
export function aspectRatioText({ width, height }: Size): string | undefined {
  return usualRatios.find(text => {
    const [across = 1, down = 1] = text.split(':').map(Number);
    return Math.abs(width / height / (across / down) - 1) < 0.025;
  });
}
