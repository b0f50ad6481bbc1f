/** `Object.keys`, but with the names that the record's type knows. */
export const keysOf = <Key extends string>(record: Record<Key, unknown>) => Object.keys(record) as Key[];
