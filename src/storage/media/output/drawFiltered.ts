import { clamp } from '@/common/numbers';

type Context = OffscreenCanvasRenderingContext2D;

/** What red, green and blue each become: their share of the three, and a constant. */
type ColourMatrix = [number[], number[], number[]];

/** How bright the eye finds red, green and blue. */
const weights = [0.213, 0.715, 0.072];
const hueTurn = [
  [-0.213, -0.715, 0.928],
  [0.143, 0.14, -0.283],
  [-0.787, 0.715, 0.072],
];

const matrix = (cell: (row: number, column: number) => number, constant = 0) =>
  [0, 1, 2].map(row => [...[0, 1, 2].map(column => cell(row, column)), constant]) as ColourMatrix;

const scaled = (factor: number, constant?: number) =>
  matrix((row, column) => (row === column ? factor : 0), constant);

/** Each colour keeps its brightness: `along` of its distance from grey is left, and `across` of it turned. */
const aroundGrey = (along: number, across = 0) =>
  matrix((row, column) => {
    const grey = weights[column] ?? 0;
    return grey + along * (Number(row === column) - grey) + across * (hueTurn[row]?.[column] ?? 0);
  });

const matrices: Record<string, (amount: number) => ColourMatrix> = {
  brightness: amount => scaled(amount),
  contrast: amount => scaled(amount, 127.5 * (1 - amount)),
  saturate: amount => aroundGrey(amount),
  'hue-rotate': degrees =>
    aroundGrey(Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)),
};

/** What a CSS filter of `matrices`'s functions makes of these RGBA pixels. Each works on what those before it made. */
function filterPixels(pixels: Uint8ClampedArray, filter: string) {
  const steps = [...filter.matchAll(/([a-z-]+)\((-?[\d.]+)/g)].flatMap(
    ([, name = '', amount]) => matrices[name]?.(Number(amount)) ?? [],
  );
  const colour = [0, 0, 0] as [number, number, number];
  for (let at = 0; at < pixels.length; at += 4) {
    for (let part = 0; part < 3; part++) colour[part] = pixels[at + part] ?? 0;
    for (let step = 0; step < steps.length; step += 3) {
      const [red, green, blue] = colour;
      for (let part = 0; part < 3; part++) {
        const [r = 0, g = 0, b = 0, constant = 0] = steps[step + part] ?? [];
        colour[part] = clamp(r * red + g * green + b * blue + constant, 0, 255);
      }
    }
    pixels.set(colour, at);
  }
}

const hasFilters = (context: object): boolean => 'filter' in context;
const stripRows = 512;

/** Draws through a colour filter, also in Safari, whose canvases have none and don't say so. */
export function drawFiltered(context: Context, filter: string, draw: (context: Context) => void): void {
  if (hasFilters(context) || filter === 'none') {
    context.filter = filter;
    draw(context);
    context.filter = 'none';
    return;
  }
  const { width, height } = context.canvas;
  const apart = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!apart) throw new Error('OffscreenCanvas 2d context 不可用');
  apart.setTransform(context.getTransform());
  apart.imageSmoothingEnabled = context.imageSmoothingEnabled;
  apart.imageSmoothingQuality = context.imageSmoothingQuality;
  draw(apart);
  for (let top = 0; top < height; top += stripRows) {
    const strip = apart.getImageData(0, top, width, Math.min(stripRows, height - top));
    filterPixels(strip.data, filter);
    apart.putImageData(strip, 0, top);
  }
  context.save();
  context.resetTransform();
  context.drawImage(apart.canvas, 0, 0);
  context.restore();
  apart.canvas.width = 0;
}
