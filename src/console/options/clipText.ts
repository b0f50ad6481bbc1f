/**
 * Keeps the first most UTF-16 units and marks the cut: 'abcd' with 3 gives 'abc…', so a cut text
 * is one unit longer than most.
 */
export const clipText = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most)}…` : text;
