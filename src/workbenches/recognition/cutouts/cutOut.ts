import type { PixelSize } from '@/storage/media/naturalSize';
import { fillMaskHoles } from '@/storage/media/pixels/fillMaskHoles';
import type { Mask, RgbaPixels } from '@/storage/media/pixels/masks';
import { openMask } from '@/storage/media/pixels/morphology';
import { openPixelCanvas, takePixels } from '@/storage/media/pixels/pixelCanvas';
import type { OpenCv } from './openCv';
import type { SearchWindow } from './windows';

/**
 * The longest edge of a searched window. The time grows with its square. For a guess less will do, as it only has to
 * show whether there is anything.
 */
const knownEdge = 400;
const guessedEdge = 288;
const rounds = 2;

/** The library's marks for certain and likely pixels. */
const marks = { background: 0, thing: 1, likelyBackground: 2, likelyThing: 3 };

function drawWindow(picture: ImageBitmap, { window, isKnown }: SearchWindow): RgbaPixels {
  const { x, y, width, height } = window;
  const scale = Math.min(1, (isKnown ? knownEdge : guessedEdge) / Math.max(width, height));
  const context = openPixelCanvas({ width: width * scale, height: height * scale });
  const { canvas } = context;
  context.drawImage(picture, x, y, width, height, 0, 0, canvas.width, canvas.height);
  return takePixels(context);
}

function markPixels({ width, height }: PixelSize, { box, window, seed }: SearchWindow): Mask {
  const mask = new Uint8Array(width * height).fill(marks.background);
  const [scaleX, scaleY] = [width / window.width, height / window.height];
  const left = Math.round((box.x - window.x) * scaleX);
  const top = Math.round((box.y - window.y) * scaleY);
  const right = Math.min(width, left + Math.round(box.width * scaleX));
  const bottom = Math.min(height, top + Math.round(box.height * scaleY));
  // The likely element is an ellipse: the corners of a box are seldom a part of it.
  const [middleX, middleY] = [(left + right) / 2, (top + bottom) / 2];
  for (let y = top; y < bottom; y++) {
    const offset = (y + 0.5 - middleY) / ((bottom - top) / 2);
    const reach = ((right - left) / 2) * Math.sqrt(Math.max(0, 1 - offset * offset));
    mask.fill(marks.likelyBackground, y * width + left, y * width + right);
    mask.fill(
      marks.likelyThing,
      y * width + Math.round(middleX - reach),
      y * width + Math.round(middleX + reach),
    );
  }
  if (!seed) return mask;
  const [seedX, seedY] = [(seed.x - window.x) * scaleX, (seed.y - window.y) * scaleY];
  const radius = Math.max(2, Math.min(width, height) * 0.02);
  for (let y = Math.max(0, Math.floor(seedY - radius)); y <= Math.min(height - 1, seedY + radius); y++) {
    for (let x = Math.max(0, Math.floor(seedX - radius)); x <= Math.min(width - 1, seedX + radius); x++)
      mask[y * width + x] = marks.thing;
  }
  return mask;
}

function separate(cv: OpenCv, { data, width, height }: RgbaPixels, marked: Mask): Mask {
  const image = new cv.Mat(height, width, cv.CV_8UC3);
  const mask = new cv.Mat(height, width, cv.CV_8UC1);
  const [background, foreground] = [new cv.Mat(), new cv.Mat()];
  try {
    const rgb = image.data;
    for (let from = 0, to = 0; from < data.length; from += 4, to += 3) {
      rgb[to] = data[from] ?? 0;
      rgb[to + 1] = data[from + 1] ?? 0;
      rgb[to + 2] = data[from + 2] ?? 0;
    }
    mask.data.set(marked);
    cv.grabCut(image, mask, new cv.Rect(0, 0, 1, 1), background, foreground, rounds, cv.GC_INIT_WITH_MASK);
    // Both marks for the element are odd numbers.
    return Uint8Array.from(mask.data, mark => (mark & 1 ? 255 : 0));
  } finally {
    for (const mat of [image, mask, background, foreground]) mat.delete();
  }
}

/**
 * Keeps the pieces of a mask that are large enough to belong to the element; with a seed only the piece around that.
 */
function keepPieces(mask: Mask, width: number, seed: number | undefined): Mask {
  const pieces: number[][] = [];
  const seen = new Uint8Array(mask.length);
  for (let start = 0; start < mask.length; start++) {
    if (!mask[start] || seen[start]) continue;
    const piece = [start];
    seen[start] = 1;
    for (let next = 0; next < piece.length; next++) {
      const at = piece[next] ?? 0;
      const column = at % width;
      const beside = [column > 0 ? at - 1 : -1, column < width - 1 ? at + 1 : -1, at - width, at + width];
      for (const other of beside) {
        if (!mask[other] || seen[other]) continue;
        seen[other] = 1;
        piece.push(other);
      }
    }
    pieces.push(piece);
  }
  const largest = Math.max(0, ...pieces.map(piece => piece.length));
  const holdsSeed = pieces.filter(piece => seed !== undefined && piece.includes(seed));
  const kept = holdsSeed.length ? holdsSeed : pieces.filter(piece => piece.length >= largest * 0.1);
  const result = new Uint8Array(mask.length);
  for (const at of kept.flat()) result[at] = 255;
  return result;
}

/** The share of the box's edge that the mask runs over. Edges at the picture's own edge don't count. */
function spill(mask: Mask, size: PixelSize, { box, window }: SearchWindow): number {
  const [scaleX, scaleY] = [size.width / window.width, size.height / window.height];
  const left = Math.round((box.x - window.x) * scaleX);
  const top = Math.round((box.y - window.y) * scaleY);
  const right = Math.min(size.width, left + Math.round(box.width * scaleX)) - 1;
  const bottom = Math.min(size.height, top + Math.round(box.height * scaleY)) - 1;
  const edge: number[] = [];
  const at = (x: number, y: number) => edge.push(mask[y * size.width + x] ?? 0);
  for (let x = left; x <= right; x++) {
    if (top > 0) at(x, top);
    if (bottom < size.height - 1) at(x, bottom);
  }
  for (let y = top; y <= bottom; y++) {
    if (left > 0) at(left, y);
    if (right < size.width - 1) at(right, y);
  }
  return edge.filter(Boolean).length / Math.max(1, edge.length);
}

export interface WindowMask extends PixelSize {
  mask: Mask;
  /** The share of its box's edges that the mask runs over, from 0 to 1. */
  spill: number;
}

/** The least share of its box that an element must fill. A smaller one is a speck, or only the seed. */
const smallestShare = 0.03;

/** Cuts out the element in a window, at the scale of the search. Nothing when there is none. */
export function cutOut(cv: OpenCv, picture: ImageBitmap, search: SearchWindow): WindowMask | undefined {
  const pixels = drawWindow(picture, search);
  const { width, height } = pixels;
  const separated = separate(cv, pixels, markPixels(pixels, search));
  const { seed, window } = search;
  const seedIndex =
    seed &&
    Math.min(height - 1, Math.floor(((seed.y - window.y) * height) / window.height)) * width +
      Math.min(width - 1, Math.floor(((seed.x - window.x) * width) / window.width));
  const whole = fillMaskHoles(openMask(separated, width, height), width, height);
  const mask = keepPieces(whole, width, seedIndex);
  const boxShare = (search.box.width * search.box.height) / (window.width * window.height);
  if (mask.filter(Boolean).length < smallestShare * boxShare * mask.length) return undefined;
  return { width, height, mask, spill: spill(mask, pixels, search) };
}
