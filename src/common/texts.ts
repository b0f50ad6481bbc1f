/** Empty for what is no text. */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** So that a regular expression finds the text itself. */
export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** A model's answer without the code fence around it. */
export function withoutCodeFence(answer: string): string {
  const text = answer.trim().replace(/^```(?:\w*\n|json)?\s*/i, '');
  return text.endsWith('```') ? text.slice(0, -3).trimEnd() : text;
}
