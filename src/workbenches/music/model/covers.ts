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

/** A sound from outside the library has the same cover whenever it shows. */
export function coverFor(key: string): MusicCover {
  let state = [...key].reduce(
    (sum, character) => (sum * 31 + (character.codePointAt(0) ?? 0)) % 2147483647,
    7,
  );
  return randomCover(() => {
    state = (state * 16807) % 2147483647;
    return state / 2147483647;
  });
}
