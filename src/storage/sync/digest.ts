import { sha256Hex } from '@/common/contentHash';
import { isRecord } from '@/common/isRecord';

const encoder = new TextEncoder();

const withSortedKeys = (_: string, value: unknown) =>
  isRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value;

/** The same bytes for equal values, in whatever order their fields were written. */
export const canonicalBytes = (value: unknown) => encoder.encode(JSON.stringify(value, withSortedKeys));

export const digestOf = (value: unknown): Promise<string> => sha256Hex(canonicalBytes(value));

/** For records whose local key is any text. */
export const hashedCloudId = async (prefix: string, key: string): Promise<string> =>
  `${prefix}${(await digestOf(key)).slice(0, 32)}`;
