import { coverPaletteCount } from '../../model/covers';

/** Names of the colours in cover.css. */
export type CoverPalette = readonly [first: string, second: string];

const palettes = Array.from(
  { length: coverPaletteCount },
  (_, index): CoverPalette => [`--mwb-cover-${index}-a`, `--mwb-cover-${index}-b`],
);

export const coverPalette = (index: number): CoverPalette =>
  palettes[index] ?? ['--mwb-cover-0-a', '--mwb-cover-0-b'];

/** The colour of the motif, and the one that darkens the lower edge. */
export const coverInk = '#fff6e6';
export const coverShade = '#15121d';
