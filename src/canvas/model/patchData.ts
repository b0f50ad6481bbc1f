/** Keys that would write to the prototype that all records share. */
export const unsafeKeys = new Set(['__proto__', 'constructor', 'prototype']);

type Container = Record<string, unknown> | unknown[];

/** Copies a container on a patch's path. A missing one is made: a list when the next key is a number. */
function copyOf(value: unknown, nextKey = ''): Container {
  if (Array.isArray(value)) return [...value];
  if (typeof value === 'object' && value !== null) return { ...value };
  return /^\d+$/.test(nextKey) ? [] : {};
}

function write(container: Container, key: string, value: unknown) {
  if (value === undefined && !Array.isArray(container)) delete container[key];
  else (container as Record<string, unknown>)[key] = value;
}

/**
 * Node data with a patch merged in. A field given as undefined is removed. A key with dots reaches into a field:
 * "images.2" sets a slot of a list, "generationTasks.<result id>" one entry of a record. The given data stay as they are.
 */
export function patchData<Data extends object>(data: Data, patch: Readonly<Record<string, unknown>>): Data {
  const patched = copyOf(data);
  for (const [key, value] of Object.entries(patch)) {
    const path = key.split('.');
    if (path.some(part => unsafeKeys.has(part))) continue;
    let container: Container = patched;
    for (const [depth, part] of path.slice(0, -1).entries()) {
      const inner = copyOf((container as Record<string, unknown>)[part], path[depth + 1]);
      write(container, part, inner);
      container = inner;
    }
    write(container, path.at(-1) as string, value);
  }
  return patched as Data;
}
