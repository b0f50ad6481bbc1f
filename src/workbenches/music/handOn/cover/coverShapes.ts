import type { MusicCover } from '../../model/musicWork';

/** Random numbers from 0 to 1, the same for the same seed. */
function numbersFrom(seed: number): () => number {
  let state = (9301 * seed + 49297) >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

type Attributes = Record<string, string | number>;

const round = (value: string | number) =>
  typeof value === 'number' ? String(Math.round(value * 100) / 100) : value;

const shape = (tag: 'circle' | 'path' | 'rect', attributes: Attributes): string =>
  `<${tag} ${Object.entries(attributes)
    .map(([name, value]) => `${name}="${round(value)}"`)
    .join(' ')}/>`;

const filled = (tag: 'circle' | 'path' | 'rect', opacity: number, attributes: Attributes) =>
  shape(tag, { fill: 'currentColor', opacity, ...attributes });

const line = (tag: 'circle' | 'path', width: number, opacity: number, attributes: Attributes) =>
  shape(tag, { fill: 'none', stroke: 'currentColor', 'stroke-width': width, opacity, ...attributes });

const times = (count: number, draw: (index: number) => string) =>
  Array.from({ length: count }, (_, k) => draw(k));

const motifs: Record<string, (random: () => number) => string[]> = {
  vinyl: () => [
    ...times(6, k => line('circle', 1, 0.5 - 0.06 * k, { cx: 68, cy: 40, r: 12 + 7 * k })),
    filled('circle', 0.85, { cx: 68, cy: 40, r: 7 }),
  ],
  wave: random =>
    times(6, k => {
      const y = 20 + 9 * k;
      const crest = round(y - (6 + 8 * random()));
      return line('path', 1.4, 0.25 + 0.1 * k, { d: `M-5 ${y}Q20 ${crest} 45 ${y}T95 ${y}T145 ${y}` });
    }),
  bars: random =>
    times(14, k => {
      const height = 10 + 40 * random();
      const opacity = 0.35 + 0.5 * random();
      return filled('rect', opacity, { x: 8 + 6.2 * k, y: 62 - height, width: 3.4, height, rx: 1.7 });
    }),
  sun: () => [
    filled('circle', 0.28, { cx: 50, cy: 34, r: 22 }),
    ...times(5, k =>
      filled('rect', 0.55 - 0.08 * k, { x: 14, y: 50 + 5 * k, width: 72, height: 2.2 - 0.25 * k }),
    ),
  ],
  hills: () => [
    filled('circle', 0.7, { cx: 72, cy: 24, r: 9 }),
    filled('path', 0.2, { d: 'M0 60Q22 34 44 54T100 46V100H0Z' }),
    filled('path', 0.32, { d: 'M0 72Q30 50 58 68T100 62V100H0Z' }),
  ],
};

const dots = (random: () => number) =>
  times(63, index => {
    const [row, column] = [Math.floor(index / 9), index % 9];
    const distance = Math.hypot(column - 4, row - 3);
    return filled('circle', 0.2 + 0.5 * random(), {
      cx: 10 + 10 * column,
      cy: 8 + 9 * row,
      r: Math.max(0.6, 2.6 - 0.45 * distance),
    });
  });

/** A cover's shapes in a box of 100 × 100, as the markup of an SVG: the same for the same cover. */
export function buildMusicCoverSvg({ motif, seed }: Pick<MusicCover, 'motif' | 'seed'>): string {
  const draw = Object.hasOwn(motifs, motif) ? motifs[motif] : undefined;
  return (draw ?? dots)(numbersFrom(Number(seed) || 0)).join('');
}
