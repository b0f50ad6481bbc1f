/** Empty for what is no text. */
export const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** So that a regular expression finds the text itself. */
export const escapeRegExp = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
