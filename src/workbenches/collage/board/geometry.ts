import { centreOf } from '@/canvas/model/boxes';
import { clamp } from '@/common/numbers';
import type { PixelSize } from '@/storage/media/naturalSize';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import type { LayerDrawOp } from '@/storage/media/output/layerCanvas';
import { type PixelBounds, rectContainment } from '@/storage/media/pixels/geometry';
import type { BoardItem, Collage } from '../records';

export const boardSize = { width: 4000, height: 3000 };

export function frameSizeOf({ frame, frameSize }: Pick<Collage, 'frame' | 'frameSize'>) {
  if (frame === 'none') return undefined;
  const short = Math.round((9 * frameSize) / 16);
  return frame === '16:9' ? { width: frameSize, height: short } : { width: short, height: frameSize };
}

/** The working area: the frame in the board's centre, else the whole board. */
export function paperOf(collage: Pick<Collage, 'frame' | 'frameSize'>): PixelBounds {
  const { width, height } = frameSizeOf(collage) ?? boardSize;
  return { x: (boardSize.width - width) / 2, y: (boardSize.height - height) / 2, width, height };
}

function boundsOf({ x, y, width, height, angle }: BoardItem): PixelBounds {
  const turn = (angle * Math.PI) / 180;
  const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
  const turned = { width: width * cos + height * sin, height: width * sin + height * cos };
  return { x: x - turned.width / 2, y: y - turned.height / 2, ...turned };
}

/** The part of the board that is saved: the frame, else the area of the pictures. */
export function cropOf(collage: Pick<Collage, 'frame' | 'frameSize' | 'items'>): PixelBounds {
  if (collage.frame !== 'none') return paperOf(collage);
  const bounds = collage.items.map(boundsOf);
  const x = Math.min(...bounds.map(({ x }) => x));
  const y = Math.min(...bounds.map(({ y }) => y));
  return {
    x,
    y,
    width: Math.max(...bounds.map(({ x, width }) => x + width)) - x,
    height: Math.max(...bounds.map(({ y, height }) => y + height)) - y,
  };
}

/** For pictures that a frame has moved: how the user had arranged them. */
const arranged = new WeakMap<Collage['items'], Collage>();

/**
 * The collage with another frame, with none, or with one of another size. It shows the pictures in its middle, as the user has
 * arranged them and as large as it has room for. The frame in which he arranged them shows them as he left them.
 */
export function withFrame(collage: Collage, change: Partial<Pick<Collage, 'frame' | 'frameSize'>>): Collage {
  const framed = { ...collage, ...change };
  if (collage.items.length === 0) return framed;
  const own = arranged.get(collage.items) ?? collage;
  const shown = framed.frame === own.frame ? paperOf(own) : cropOf({ ...own, frame: 'none' });
  const paper = paperOf(framed);
  const scale = Math.min(paper.width / shown.width, paper.height / shown.height);
  const [from, to] = [centreOf(shown), centreOf(paper)];
  const items = own.items.map(({ x, y, width, height, ...item }) => ({
    ...item,
    x: (x - from.x) * scale + to.x,
    y: (y - from.y) * scale + to.y,
    width: width * scale,
    height: height * scale,
  }));
  arranged.set(items, own);
  return { ...framed, items };
}

/** A board is as large as its pictures together. */
const longestSide = 8192;

/** The result's size, and the place of each picture on it. */
export function planBoard(collage: Collage): { size: PixelSize; ops: LayerDrawOp[] } {
  const crop = cropOf(collage);
  const { width, height, scale } = fitOutputSize(crop.width, crop.height, longestSide);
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

/**
 * The place for a new picture on the paper: the next one in reading order, where it covers the others as little as possible
 * and is as large as possible. Any paper has room for six.
 */
export function placeOnPaper(
  { width, height }: PixelSize,
  collage: Pick<Collage, 'frame' | 'frameSize' | 'items'>,
) {
  const paper = paperOf(collage);
  const others = collage.items.map(boundsOf);
  const gap = 0.012 * Math.min(paper.width, paper.height);
  const columns = [paper.x, ...others.map(other => other.x + other.width)].sort((a, b) => a - b);
  const rows = [paper.y, ...others.map(other => other.y + other.height)].sort((a, b) => a - b);
  const [across, down] = paper.width > paper.height ? [0.31, 0.48] : [0.48, 0.31];
  const largest = Math.min(1, (paper.width * across) / width, (paper.height * down) / height);
  let place = { x: 0, y: 0, width, height };
  let least = Number.POSITIVE_INFINITY;
  for (let scale = largest; scale > largest * 0.3 && least > 0; scale *= 0.95) {
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
    const room = { width: size.width + 2 * gap, height: size.height + 2 * gap };
    for (const row of rows) {
      for (const column of columns) {
        const x = clamp(column, paper.x, paper.x + paper.width - room.width);
        const y = clamp(row, paper.y, paper.y + paper.height - room.height);
        const covered = others.reduce((sum, other) => sum + rectContainment({ x, y, ...room }, other), 0);
        if (covered > least - 0.001) continue;
        least = covered;
        place = { x: x + room.width / 2, y: y + room.height / 2, ...size };
      }
    }
  }
  return place;
}
