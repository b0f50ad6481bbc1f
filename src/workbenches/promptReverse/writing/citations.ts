const citation = /@【([^】]*)】/g;

export const citationOf = (name: string): string => `@【${name}】`;

/** The names that a prompt cites, each once. */
export const citedNames = (text: string): string[] => [
  ...new Set([...text.matchAll(citation)].map(([, name = '']) => name)),
];

/** A stored prompt as its node shows it, where a citation reads like any other mention: "@参考图1". */
export const shownPrompt = (displayText: string): string => displayText.replace(citation, '@$1');
