/** The FNV-1a hash of a text's UTF-16 units, each mixed in whole, as a signed 32-bit number. */
export function fnv1a(text: string): number {
  let hash = 2166136261 | 0;
  for (let index = 0; index < text.length; index++) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  return hash;
}

/** Tells texts apart. A picture that is embedded is megabytes, of which nothing is kept. */
export const textMark = (text: string): string =>
  text.length > 8192 ? `${text.length} ${fnv1a(text.slice(-4096))}` : text;
