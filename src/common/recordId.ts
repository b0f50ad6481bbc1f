/** Ids of the user's records. The cloud store takes them as they are. */
export function newRecordId(): string {
  return crypto.randomUUID();
}

export function isRecordId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value);
}
