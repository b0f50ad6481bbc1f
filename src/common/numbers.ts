/** Where the limits cross, the lower one holds. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value));
}

/** As a share: 0 to 1. */
export const clampUnit = (value: number): number => clamp(value, 0, 1);

/** The first whole number from there on that isn't taken. */
export function firstFree(isTaken: (number: number) => boolean, from = 1): number {
  let number = from;
  while (isTaken(number)) number += 1;
  return number;
}
