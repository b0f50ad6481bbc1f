import { canonicalJson } from '@/common/canonicalJson';
import { sha256Hex } from '@/common/contentHash';

const encoder = new TextEncoder();

/** The same bytes for equal values, in whatever order their fields were written. */
export const canonicalBytes = (value: unknown) => encoder.encode(canonicalJson(value));

export const digestOf = (value: unknown): Promise<string> => sha256Hex(canonicalBytes(value));

/** For records whose local key is any text. */
export const hashedCloudId = async (prefix: string, key: string): Promise<string> =>
  `${prefix}${(await digestOf(key)).slice(0, 32)}`;
