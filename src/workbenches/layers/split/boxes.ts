import { isRecord } from '@/common/isRecord';
import { clampUnit } from '@/common/numbers';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { LayerBox } from '../stack/records';

/** A box as models write and read it. */

type Numbers = [number, number, number, number];

const toNumber = (value: unknown): number =>
  typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
    ? Number(value)
    : Number.NaN;

/** Reads a box from a list of four numbers, or from an object with the edges, or with a corner and a size. */
export function parseBoundingBox(value: unknown): Numbers | undefined {
  let parts: number[] = [];
  if (Array.isArray(value)) parts = value.slice(0, 4).map(toNumber);
  else if (isRecord(value)) {
    const x1 = toNumber(value.x1 ?? value.left ?? value.x);
    const y1 = toNumber(value.y1 ?? value.top ?? value.y);
    const x2 = toNumber(value.x2 ?? value.right);
    const y2 = toNumber(value.y2 ?? value.bottom);
    parts = [
      x1,
      y1,
      Number.isNaN(x2) ? x1 + toNumber(value.width) : x2,
      Number.isNaN(y2) ? y1 + toNumber(value.height) : y2,
    ];
  }
  return parts.length === 4 && parts.every(Number.isFinite) ? (parts as Numbers) : undefined;
}

function orderBox([x1, y1, x2, y2]: LayerBox): LayerBox {
  const [a, b, c, d] = [clampUnit(x1), clampUnit(y1), clampUnit(x2), clampUnit(y2)];
  return [Math.min(a, c), Math.min(b, d), Math.max(a, c), Math.max(b, d)];
}

/** Reads an answer's box, in fractions of the picture that was sent. */
export function readAnswerBox(value: unknown, { width, height }: PixelSize): LayerBox | undefined {
  const inPixels = ([x1, y1, x2, y2]: Numbers): LayerBox | undefined =>
    width > 0 && height > 0 ? orderBox([x1 / width, y1 / height, x2 / width, y2 / height]) : undefined;
  const { normalized, absolute } = isRecord(value) ? value : {};
  const perMille = parseBoundingBox(normalized);
  if (perMille) return orderBox(perMille.map(part => part / 1000) as Numbers);
  const pixels = parseBoundingBox(absolute);
  if (pixels) return inPixels(pixels);
  const plain = parseBoundingBox(value);
  if (!plain) return undefined;
  return plain.some(part => part > 1) ? inPixels(plain) : orderBox(plain);
}

const tag = (numbers: readonly number[]) => `<bbox>${numbers.map(Math.round).join(' ')}</bbox>`;

export const perMilleTag = (box: LayerBox) => tag(box.map(part => clampUnit(part) * 1000));

export function pixelTag(box: LayerBox, { width, height }: PixelSize): string {
  const [x1, y1, x2, y2] = orderBox(box);
  return tag([x1 * width, y1 * height, x2 * width, y2 * height]);
}
