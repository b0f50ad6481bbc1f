import { attempt } from '@/common/attempt';
import { filledText } from '@/common/texts';

/** A reply that may be no JSON, such as a proxy's error page; then there is nothing to read. */
export const parseJson = (text: string): unknown => attempt(() => JSON.parse(text));

/**
 * Replies name the same thing in many places. A path lists the steps to one of them: "data.detail.status"; a number
 * picks a list's element.
 */
export function valueAt(reply: unknown, path: string): unknown {
  let value = reply;
  for (const step of path.split('.')) {
    if (typeof value !== 'object' || value === null) return undefined;
    value = (value as Record<string, unknown>)[step];
  }
  return value;
}

function firstAt<Value>(
  reply: unknown,
  paths: readonly string[],
  read: (value: unknown) => Value | undefined,
): Value | undefined {
  for (const path of paths) {
    const value = read(valueAt(reply, path));
    if (value !== undefined) return value;
  }
  return undefined;
}

/** The first text that isn't empty. */
export function firstText(reply: unknown, paths: readonly string[]): string | undefined {
  return firstAt(reply, paths, filledText);
}

/** The first id: some gateways send numbers. */
export function firstId(reply: unknown, paths: readonly string[]): string | undefined {
  return firstAt(reply, paths, value => (typeof value === 'number' ? String(value) : filledText(value)));
}

/** The first number, or text that is a decimal number. */
export function firstNumber(reply: unknown, paths: readonly string[]): number | undefined {
  return firstAt(reply, paths, value => {
    const number = typeof value === 'string' && value.trim() ? Number(value) : value;
    return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
  });
}

export function firstBoolean(reply: unknown, paths: readonly string[]): boolean | undefined {
  return firstAt(reply, paths, value => (typeof value === 'boolean' ? value : undefined));
}

/** Every name below every place, place by place; an empty place is the reply itself. */
export function pathsOf(places: readonly string[], names: readonly string[]): string[] {
  return places.flatMap(place => names.map(name => (place ? `${place}.${name}` : name)));
}

/** The first percentage, as a whole number from 0 to 100. What lies below 1 is a fraction: a service that counts in whole percent says 1 near the beginning. */
export function firstPercentage(reply: unknown, paths: readonly string[]): number | undefined {
  const value = firstNumber(reply, paths);
  if (value === undefined) return undefined;
  return Math.min(100, Math.max(0, Math.round(value < 1 ? value * 100 : value)));
}
