import { isRecord } from './isRecord';

/** For `JSON.stringify`: records that hold the same come out as the same text, in whatever order they were built. */
export const sortedFields = (value: unknown): unknown =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value;

/** The same text for equal values, in whatever order their fields were set. Empty for none. */
export const canonicalJson = (value: unknown): string =>
  JSON.stringify(value, (_, inner) => sortedFields(inner)) ?? '';
