import type { MusicCover } from './musicWork';

export const coverMotifs = ['vinyl', 'wave', 'bars', 'sun', 'hills', 'dots'] as const;
export const coverPaletteCount = 8;

export function randomCover(random: () => number): MusicCover {
  const below = (count: number) => Math.min(count - 1, Math.floor(random() * count));
  return {
    palette: below(coverPaletteCount),
    motif: coverMotifs[below(coverMotifs.length)] ?? 'vinyl',
    seed: below(100_000),
  };
}
