import type { PixelSize } from '@/storage/media/naturalSize';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import type { LayerDrawOp } from '@/storage/media/output/layerCanvas';
import type { PixelBounds } from '@/storage/media/pixels/geometry';
import type { BoardItem, Collage } from '../records';

export const boardSize = { width: 4000, height: 3000 };

export function frameSizeOf({ frame, frameSize }: Pick<Collage, 'frame' | 'frameSize'>) {
  if (frame === 'none') return undefined;
  const short = Math.round((9 * frameSize) / 16);
  return frame === '16:9' ? { width: frameSize, height: short } : { width: short, height: frameSize };
}

/** What the user works on: the frame in the board's middle, else the board. */
export function paperOf(collage: Pick<Collage, 'frame' | 'frameSize'>): PixelBounds {
  const { width, height } = frameSizeOf(collage) ?? boardSize;
  return { x: (boardSize.width - width) / 2, y: (boardSize.height - height) / 2, width, height };
}

function boundsOf({ x, y, width, height, angle }: BoardItem) {
  const turn = (angle * Math.PI) / 180;
  const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
  const [halfWidth, halfHeight] = [(width * cos + height * sin) / 2, (width * sin + height * cos) / 2];
  return { left: x - halfWidth, right: x + halfWidth, top: y - halfHeight, bottom: y + halfHeight };
}

/** The part of the board that is saved: the frame, else what the pictures cover. */
export function cropOf(collage: Pick<Collage, 'frame' | 'frameSize' | 'items'>): PixelBounds {
  if (collage.frame !== 'none') return paperOf(collage);
  const bounds = collage.items.map(boundsOf);
  const x = Math.min(...bounds.map(({ left }) => left));
  const y = Math.min(...bounds.map(({ top }) => top));
  return {
    x,
    y,
    width: Math.max(...bounds.map(({ right }) => right)) - x,
    height: Math.max(...bounds.map(({ bottom }) => bottom)) - y,
  };
}

/** The result's size, and how each picture lies on it. */
export function planBoard(collage: Collage): { size: PixelSize; ops: LayerDrawOp[] } {
  const crop = cropOf(collage);
  const { width, height, scale } = fitOutputSize(crop.width, crop.height);
  const ops = collage.items.map(({ x, y, angle, ...item }) => ({
    rect: {
      x: (x - item.width / 2 - crop.x) * scale,
      y: (y - item.height / 2 - crop.y) * scale,
      width: item.width * scale,
      height: item.height * scale,
    },
    opacity: 1,
    rotation: angle,
  }));
  return { size: { width, height }, ops };
}

/** The middle first, then the corners: no picture hides the one before. */
const spots = [
  [0, 0],
  [-1, -1],
  [1, 1],
  [1, -1],
  [-1, 1],
] as const;

/** Where a new picture of this size stands on the paper. */
export function placeOnPaper({ width, height }: PixelSize, collage: Collage) {
  const paper = paperOf(collage);
  const scale = Math.min(1, (paper.width * 0.45) / width, (paper.height * 0.6) / height);
  const count = collage.items.length;
  const [right, down] = spots[count % spots.length] ?? spots[0];
  const aside = Math.floor(count / spots.length) * 60;
  return {
    x: paper.x + (paper.width * (2 + right)) / 4 + aside,
    y: paper.y + (paper.height * (2 + down)) / 4 + aside,
    width: Math.round(width * scale),
    height: Math.round(height * scale),
  };
}
