import { firstFree } from '@/common/numbers';

/** The next id of a series: one above the highest number in use, and at least `start`. */
export function allocateSequentialId(ids: Iterable<string>, prefix: string, start: number): string {
  let highest = start - 1;
  for (const id of ids) {
    if (!id.startsWith(prefix)) continue;
    const number = id.slice(prefix.length);
    if (/^\d+$/.test(number)) highest = Math.max(highest, Number(number));
  }
  return `${prefix}${highest + 1}`;
}

/** "角色" and 1 make "角色01". */
export const ordinalName = (base: string, number: number) => `${base}${String(number).padStart(2, '0')}`;

/** The base name with the first number that is free. */
export function freeOrdinalName(base: string, others: readonly { name: string }[], first = 1): string {
  const names = new Set(others.map(({ name }) => name));
  return ordinalName(
    base,
    firstFree(number => names.has(ordinalName(base, number)), first),
  );
}

/** The name itself while that is free, then with a number: "椅子", "椅子02". */
export const freeName = (base: string, others: readonly { name: string }[]): string =>
  others.some(({ name }) => name === base) ? freeOrdinalName(base, others, 2) : base;

export const idsOf = (records: readonly { id: string }[]) => records.map(({ id }) => id);
