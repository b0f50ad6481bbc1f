import { clamp } from '@/common/numbers';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import type { DetectedFace } from '../detection';

/** The box of a face, in fractions of the picture. */
export interface FaceBox {
  x: number;
  y: number;
  width: number;
  height: number;
  score: number;
  noseTipX?: number;
}

export const tileSide = 0.4;
const smallestArea = 0.0025;
const sameFace = 0.28;

/**
 * The windows to search: the whole picture, then nine tiles that overlap by a quarter. The small faces of a group are
 * found only in tiles.
 */
export const faceWindows: FractionRect[] = [
  { left: 0, top: 0, width: 1, height: 1 },
  ...[0, 0.3, 0.6].flatMap(top =>
    [0, 0.3, 0.6].map(left => ({ left, top, width: tileSide, height: tileSide })),
  ),
];

function inPicture({ box, score, noseTipX }: DetectedFace, window: FractionRect): FaceBox {
  return {
    x: window.left + box.left * window.width,
    y: window.top + box.top * window.height,
    width: box.width * window.width,
    height: box.height * window.height,
    score,
    noseTipX: noseTipX === undefined ? undefined : window.left + noseTipX * window.width,
  };
}

/** The overlap of two boxes, as a share of the smaller one: a face that was cut by a tile is the same face. */
function overlap(a: FaceBox, b: FaceBox): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  if (width <= 0 || height <= 0) return 0;
  return (width * height) / Math.min(a.width * a.height, b.width * b.height);
}

/**
 * Widens a box to include hair, ears and chin, which belong to an expression; more on the side to which the face is
 * turned.
 */
function widened(face: FaceBox): FaceBox {
  const { x, y, width, height, noseTipX } = face;
  const turn = noseTipX === undefined ? 0 : clamp((noseTipX - (x + width / 2)) / (width / 2), -1, 1);
  const left = clamp(x - width * (0.16 + 0.12 * Math.max(0, -turn)), 0, 1);
  const right = clamp(x + width * (1.16 + 0.12 * Math.max(0, turn)), left, 1);
  const top = clamp(y - height * 0.12, 0, 1);
  const bottom = clamp(y + height * 1.12, top, 1);
  return { ...face, x: left, y: top, width: right - left, height: bottom - top };
}

/** Merges the faces found in `faceWindows` into one box for each face, the largest first. */
export function mergeFaces(found: readonly DetectedFace[][]): FaceBox[] {
  const all = found.flatMap((faces, index) => {
    const window = faceWindows[index];
    return window ? faces.map(face => inPicture(face, window)) : [];
  });
  const kept: FaceBox[] = [];
  for (const face of all.sort((a, b) => b.score - a.score)) {
    if (kept.every(other => overlap(face, other) < sameFace)) kept.push(face);
  }
  const area = ({ width, height }: FaceBox) => width * height;
  return kept
    .map(widened)
    .filter(face => area(face) >= smallestArea)
    .sort((a, b) => area(b) - area(a));
}
