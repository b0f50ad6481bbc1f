export interface LargeField {
  /** Where the field stands, such as "$.nodes[3].data.image". */
  path: string;
  bytes: number;
  /** How the text begins. */
  preview: string;
}

const largeText = 1024 * 1024;

/**
 * Roughly how many bytes a JSON value takes, in one pass and without writing it out: it is asked for when a save has
 * failed because the project is too large. `largest` gathers the eight longest texts, an object in `seen` counts once.
 */
export function estimateProjectSize(
  value: unknown,
  path: string,
  largest: LargeField[],
  seen: Set<object>,
): number {
  if (typeof value === 'string') {
    const bytes = value.length * 2;
    if (bytes > largeText) {
      largest.push({ path, bytes, preview: value.slice(0, 80) });
      largest.sort((a, b) => b.bytes - a.bytes);
      largest.length = Math.min(largest.length, 8);
    }
    return bytes;
  }
  if (value === null || value === undefined || typeof value === 'boolean' || typeof value === 'number')
    return 16;
  if (typeof value !== 'object') return 64;

  let bytes = 0;
  if (Array.isArray(value)) {
    for (const [index, element] of value.entries()) {
      bytes += estimateProjectSize(element, `${path}[${index}]`, largest, seen);
    }
    return bytes;
  }
  if (seen.has(value)) return 0;
  seen.add(value);
  for (const [key, field] of Object.entries(value)) {
    bytes += key.length * 2 + estimateProjectSize(field, `${path}.${key}`, largest, seen);
  }
  return bytes;
}
