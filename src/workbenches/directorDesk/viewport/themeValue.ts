/** A value of the desk's theme, for drawings that style sheets don't reach. */
export function themeValue(name: string, fallback: string): string {
  const root = document.querySelector('.director-desk-root') ?? document.documentElement;
  return getComputedStyle(root).getPropertyValue(name).trim() || fallback;
}

/** "34 211 238" as numbers. */
export const themeTriplet = (name: string, fallback: string): number[] =>
  themeValue(name, fallback)
    .split(/\s+/)
    .map(channel => Number.parseInt(channel, 10) || 0);
