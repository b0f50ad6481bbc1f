/** Ids of the user's records. The cloud store takes them as they are. */
export function newRecordId(): string {
  return crypto.randomUUID();
}

/** For records whose id names their kind and time. Two windows or devices may make one in the same millisecond. */
export const newTimedId = (prefix: string, time: number): string =>
  `${prefix}${time}_${crypto.randomUUID().slice(0, 8)}`;

export function isRecordId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value);
}

/** An id that also tells when it was made (a UUID of version 7), for records that keep no such time. */
export function newDatedId(now = Date.now()): string {
  const time = now.toString(16).padStart(12, '0');
  return `${time.slice(0, 8)}-${time.slice(8)}-7${crypto.randomUUID().slice(15)}`;
}

/** When a dated id was made; nothing for other ids. */
export function timeOfId(id: string): number | undefined {
  const [, high = '', low = ''] = /^([\da-f]{8})-([\da-f]{4})-7/.exec(id) ?? [];
  return high ? Number.parseInt(high + low, 16) : undefined;
}
