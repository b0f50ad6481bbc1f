import { isRecord } from '@/common/isRecord';

/** The value when it is one of the known texts. */
export function knownText<Text extends string>(known: readonly Text[], value: unknown): Text | undefined {
  return known.find(text => text === value);
}

/** The known fields whose values pass; nothing when none does. */
export function pickFields<Value>(
  fields: unknown,
  known: readonly string[],
  read: (value: unknown) => Value | undefined,
): Record<string, Value> | undefined {
  if (!isRecord(fields)) return undefined;
  const picked = known.flatMap(name => {
    const value = read(fields[name]);
    return value === undefined ? [] : [[name, value] as const];
  });
  return picked.length > 0 ? Object.fromEntries(picked) : undefined;
}
