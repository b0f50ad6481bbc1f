// To and from the export's YUV. These loops run over every pixel of a frame: they work in whole numbers, with 16
// bits after the point, and take a pixel as one word with red in its lowest byte.
import type { YuvPicture } from './yuv';

export interface RgbPicture {
  width: number;
  pixels: Int32Array;
}

const ONE = 1 << 16;
const HALF = 1 << 15;

const clampByte = (value: number) => Math.min(255, Math.max(0, value));

function toPixel(luma: number, red: number, green: number, blue: number): number {
  const light = 76309 * (luma - 16) + HALF;
  const r = (light + red) >> 16;
  const g = (light + green) >> 16;
  const b = (light + blue) >> 16;
  if (((r | g | b) & ~255) === 0) return r | (g << 8) | (b << 16) | (255 << 24);
  return clampByte(r) | (clampByte(g) << 8) | (clampByte(b) << 16) | (255 << 24);
}

/** `pixels` has room for the whole picture. */
export function yuvToRgb({ width, height, luma, blue, red }: YuvPicture, pixels: Int32Array): void {
  for (let y = 0, cell = 0; y < height; y += 2) {
    const down = y + 1 < height ? width : 0;
    for (let at = y * width, end = at + width; at < end; at += 2, cell++) {
      const u = (blue[cell] as number) - 128;
      const v = (red[cell] as number) - 128;
      const r = 117489 * v;
      const g = -13975 * u - 34925 * v;
      const b = 138438 * u;
      const next = at + 1 < end ? at + 1 : at;
      pixels[at] = toPixel(luma[at] as number, r, g, b);
      pixels[next] = toPixel(luma[next] as number, r, g, b);
      pixels[at + down] = toPixel(luma[at + down] as number, r, g, b);
      pixels[next + down] = toPixel(luma[next + down] as number, r, g, b);
    }
  }
}

/** Converts in place a picture that was filled from a film in Rec. 601. */
export function fromRec601({ width, height, luma, blue, red }: YuvPicture): void {
  for (let y = 0, cell = 0; y < height; y += 2) {
    const hasSecondRow = y + 1 < height;
    for (let at = y * width, end = at + width; at < end; cell++) {
      const u = (blue[cell] as number) - 128;
      const v = (red[cell] as number) - 128;
      blue[cell] = clampByte((66758 * u + 7512 * v + 128 * ONE + HALF) >> 16);
      red[cell] = clampByte((4918 * u + 67196 * v + 128 * ONE + HALF) >> 16);
      const shift = (HALF - 7573 * u - 13627 * v) >> 16;
      for (const last = Math.min(at + 2, end); at < last; at++) {
        luma[at] = clampByte((luma[at] as number) + shift);
        if (hasSecondRow) luma[at + width] = clampByte((luma[at + width] as number) + shift);
      }
    }
  }
}

const lumaOf = (pixel: number) =>
  (11966 * (pixel & 255) + 40254 * ((pixel >> 8) & 255) + 4064 * ((pixel >> 16) & 255) + 16 * ONE + HALF) >>
  16;

/** `blueOf` and `redOf` take the sums over a cell's four pixels. */
const blueOf = (r: number, g: number, b: number) =>
  (28784 * b - 6596 * r - 22188 * g + 4 * (128 * ONE + HALF)) >> 18;
const redOf = (r: number, g: number, b: number) =>
  (28784 * r - 26145 * g - 2639 * b + 4 * (128 * ONE + HALF)) >> 18;

/** The source is taken for opaque. Its pixels beyond the target's size are left out. */
export function rgbToYuv({ pixels, width: stride }: RgbPicture, target: YuvPicture): void {
  const { width, height, luma, blue, red } = target;
  for (let y = 0, cell = 0; y < height; y += 2) {
    const down = y + 1 < height ? 1 : 0;
    for (let x = 0; x < width; x += 2, cell++) {
      const right = x + 1 < width ? 1 : 0;
      const from = y * stride + x;
      const a = pixels[from] as number;
      const b = pixels[from + right] as number;
      const c = pixels[from + down * stride] as number;
      const d = pixels[from + down * stride + right] as number;
      const to = y * width + x;
      luma[to] = lumaOf(a);
      luma[to + right] = lumaOf(b);
      luma[to + down * width] = lumaOf(c);
      luma[to + down * width + right] = lumaOf(d);
      const redAndBlue = (a & 0xff00ff) + (b & 0xff00ff) + (c & 0xff00ff) + (d & 0xff00ff);
      const green = ((a & 0xff00) + (b & 0xff00) + (c & 0xff00) + (d & 0xff00)) >> 8;
      blue[cell] = blueOf(redAndBlue & 0xffff, green, redAndBlue >> 16);
      red[cell] = redOf(redAndBlue & 0xffff, green, redAndBlue >> 16);
    }
  }
}

/** A picture that is mostly transparent, such as a caption. Its colours are not multiplied by their alpha. */
export interface Sheet extends RgbPicture {
  /** For each row, from where to where it isn't empty. */
  spans: [from: number, to: number][];
}

export function toSheet({ pixels, width }: RgbPicture): Sheet {
  const spans = Array.from({ length: pixels.length / width }, (_, y): [number, number] => {
    let from = 0;
    let to = width;
    while (from < width && pixels[y * width + from] === 0) from++;
    while (to > from && pixels[y * width + to - 1] === 0) to--;
    return from < to ? [from, to] : [width, 0];
  });
  return { pixels, width, spans };
}

/** Sheet and picture are of one size. Where the sheet is transparent, the picture keeps its very bytes. */
export function laySheet({ pixels, spans }: Sheet, target: YuvPicture): void {
  const { width, height, luma, blue, red, cellsAcross } = target;
  for (let y = 0; y < height; y += 2) {
    const rows = spans.slice(y, y + 2);
    const end = Math.max(...rows.map(([, to]) => to));
    for (let x = Math.min(...rows.map(([from]) => from)) & ~1; x < end; x += 2) {
      const columns = x + 1 < width ? 2 : 1;
      let cover = 0;
      let r = 0;
      let g = 0;
      let b = 0;
      for (let row = 0; row < rows.length; row++) {
        for (let at = (y + row) * width + x, last = at + columns; at < last; at++) {
          const pixel = pixels[at] as number;
          const alpha = pixel >>> 24;
          if (alpha === 0) continue;
          luma[at] = ((luma[at] as number) * (255 - alpha) + lumaOf(pixel) * alpha) / 255 + 0.5;
          cover += alpha;
          r += (pixel & 255) * alpha;
          g += ((pixel >> 8) & 255) * alpha;
          b += ((pixel >> 16) & 255) * alpha;
        }
      }
      if (cover === 0) continue;
      const cell = (y >> 1) * cellsAcross + (x >> 1);
      const share = cover / (255 * rows.length * columns);
      const toSum = 4 / cover;
      blue[cell] =
        (blue[cell] as number) * (1 - share) + blueOf(r * toSum, g * toSum, b * toSum) * share + 0.5;
      red[cell] = (red[cell] as number) * (1 - share) + redOf(r * toSum, g * toSum, b * toSum) * share + 0.5;
    }
  }
}
