/** Texts are measured in code points: an emoji is one character to the user, and two of a string's units. */
export const characterCount = (text: string): number => [...text].length;

export const firstCharacters = (text: string, limit: number): string =>
  text.length <= limit ? text : [...text].slice(0, limit).join('');

/** How many characters other than blanks and line ends. */
export const solidCharacterCount = (text: string): number => characterCount(text.replace(/\s+/g, ''));
