const longestTitle = 20;

/** A title for a text without one: its first sentence. */
export function titleOfScript(text: string): string {
  const first = text.split(/[。！？!?；;\n]/).find(sentence => sentence.trim()) ?? '';
  return [...first.trim()].slice(0, longestTitle).join('');
}
