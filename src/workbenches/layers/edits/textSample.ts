import type { PixelSize } from '@/storage/media/naturalSize';
import type { PixelBounds } from '@/storage/media/pixels/geometry';

/**
 * A picture of two cells from which a model learns lettering: the old text stands in one, and the model writes the new
 * text into the other.
 */
export interface TextSampleLayout {
  /** Whether the cells stand one above the other. */
  vertical: boolean;
  canvas: PixelSize;
  /** The cell with the old text. */
  reference: PixelBounds;
  blank: PixelBounds;
  divider: PixelBounds;
  /** The part of the model's answer that holds the new text. */
  pick: PixelBounds;
}

/** Small samples are enlarged to this, so that the model sees the letters' strokes. */
const leastEdge = 1024;
const mostEdge = 2048;
const gapRatio = 0.08;

/** `fitRatio` widens a size to a ratio that the model knows. */
export function layOutTextSample(
  { width, height }: PixelSize,
  fitRatio: (size: PixelSize) => PixelSize,
): TextSampleLayout {
  const vertical = width >= height;
  const longest = Math.max(width, height, 1);
  const both = 2 + gapRatio;
  const long = vertical ? Math.max(width, both * height) : Math.max(both * width, height);
  const scale = Math.min(Math.max(longest, leastEdge) / longest, mostEdge / Math.max(long, 1));
  const panel = {
    width: Math.max(1, Math.floor(width * scale + 1e-6)),
    height: Math.max(1, Math.floor(height * scale + 1e-6)),
  };
  const gap = Math.max(4, Math.round((vertical ? panel.height : panel.width) * gapRatio));
  const cells = vertical
    ? { width: panel.width, height: 2 * panel.height + gap }
    : { width: 2 * panel.width + gap, height: panel.height };
  const canvas = fitRatio(cells);
  const x = Math.round((canvas.width - cells.width) / 2);
  const y = Math.round((canvas.height - cells.height) / 2);
  const reference = { x, y, ...panel };
  const blank = vertical
    ? { ...reference, y: y + panel.height + gap }
    : { ...reference, x: x + panel.width + gap };
  const thick = Math.max(2, Math.round(0.15 * gap));
  const divider = vertical
    ? { x: 0, y: Math.round(blank.y - gap / 2 - thick / 2), width: canvas.width, height: thick }
    : { x: Math.round(blank.x - gap / 2 - thick / 2), y: 0, width: thick, height: canvas.height };
  const pick = vertical
    ? { x: 0, y: blank.y, width: canvas.width, height: canvas.height - blank.y }
    : { x: blank.x, y: 0, width: canvas.width - blank.x, height: canvas.height };
  return { vertical, canvas, reference, blank, divider, pick };
}

type Color = readonly [number, number, number];

/** A background that sets the letters off: dark for light letters, light for dark ones. */
export function sampleGround(lettering: Color | undefined): { ground: Color; name: string } {
  const [red, green, blue] = lettering ?? [255, 255, 255];
  const isLight = (0.2126 * red + 0.7152 * green + 0.0722 * blue) / 255 > 0.5;
  return isLight ? { ground: [48, 48, 48], name: '#303030' } : { ground: [232, 232, 232], name: '#E8E8E8' };
}

export const dividerColor = (ground: Color): Color => [
  Math.min(255, ground[0] + 90),
  Math.min(255, ground[1] + 90),
  Math.min(255, ground[2] + 90),
];
