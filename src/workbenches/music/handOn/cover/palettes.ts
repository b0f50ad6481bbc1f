import { coverPaletteCount } from '../../model/covers';

/** The names of two colours in cover.css. */
export function coverPalette(index: number): [first: string, second: string] {
  const known = Number.isInteger(index) && index >= 0 && index < coverPaletteCount ? index : 0;
  return [`--mwb-cover-${known}-a`, `--mwb-cover-${known}-b`];
}

/** The colour of the motif, and the one that darkens the lower edge. */
export const coverInk = '#fff6e6';
export const coverShade = '#15121d';
