import { isRecord } from './isRecord';

const withSortedKeys = (_: string, value: unknown) =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value;

/** The same text for equal values, in whatever order their fields were set. Empty for none. */
export const canonicalJson = (value: unknown): string => JSON.stringify(value, withSortedKeys) ?? '';
