const longestTitle = 20;

/** A title for a text without one: its first sentence. */
export function titleOfScript(text: string): string {
  const [first = ''] = text.trim().split(/[。！？!?；;\n]/, 1);
  return [...first.trim()].slice(0, longestTitle).join('');
}
