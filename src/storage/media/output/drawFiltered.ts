type Context = OffscreenCanvasRenderingContext2D;

/** What red, green and blue each become: their share of the three, and a constant. */
type ColourMatrix = readonly number[][];

/** How bright the eye finds red, green and blue. */
const weights = [0.213, 0.715, 0.072];
const hueTurn = [
  [-0.213, -0.715, 0.928],
  [0.143, 0.14, -0.283],
  [-0.787, 0.715, 0.072],
];

const matrix = (cell: (row: number, column: number) => number, constant = 0): ColourMatrix =>
  [0, 1, 2].map(row => [...[0, 1, 2].map(column => cell(row, column)), constant]);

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

/** What a CSS filter of `matrices`'s functions makes of these RGBA pixels, which themselves hold each colour within bounds. */
function filterPixels(pixels: Uint8ClampedArray, filter: string) {
  for (const [, name = '', amount] of filter.matchAll(/([a-z-]+)\((-?[\d.]+)/g)) {
    const rows = matrices[name]?.(Number(amount)) ?? [];
    const [[rr = 1, rg = 0, rb = 0, r0 = 0] = [], [gr = 0, gg = 1, gb = 0, g0 = 0] = []] = rows;
    const [br = 0, bg = 0, bb = 1, b0 = 0] = rows[2] ?? [];
    for (let at = 0; at < pixels.length; at += 4) {
      const [red = 0, green = 0, blue = 0] = [pixels[at], pixels[at + 1], pixels[at + 2]];
      pixels[at] = rr * red + rg * green + rb * blue + r0;
      pixels[at + 1] = gr * red + gg * green + gb * blue + g0;
      pixels[at + 2] = br * red + bg * green + bb * blue + b0;
    }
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
