/** Width over height; 1 for what is no ratio. */
function ratioOf(value: string): number {
  const [, across, down] = /^\s*(\d+(?:\.\d+)?)\s*:\s*(\d+(?:\.\d+)?)\s*$/.exec(value) ?? [];
  return Number(across) && Number(down) ? Number(across) / Number(down) : 1;
}

/** The size of a ratio's small picture, in pixels. */
export function ratioGlyphSize(value: string): { width: number; height: number } {
  const ratio = ratioOf(value);
  const side = (share: number) => Math.max(5, Math.round(16 * Math.min(1, share)));
  return { width: side(ratio), height: side(1 / ratio) };
}

/** "auto" first, then from the square to the longest, each landscape before its portrait. */
export function sortRatios(ratios: readonly string[]): string[] {
  const stretch = (value: string) => (value === 'auto' ? -1 : Math.abs(Math.log(ratioOf(value))));
  const roughly = (difference: number) => (Math.abs(difference) < 1e-9 ? 0 : difference);
  return ratios.toSorted((a, b) => roughly(stretch(a) - stretch(b)) || ratioOf(b) - ratioOf(a));
}
