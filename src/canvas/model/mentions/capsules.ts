/** A stored piece of prompt that stands in the text as one chip. */
export interface CapsuleSpan {
  start: number;
  end: number;
  fullMatch: string;
  id: string;
  title: string;
  body: string;
}

/** Invisible, and kept out of titles and bodies: it separates the parts of a capsule. */
const separator = '\u2064';

const capsulePattern = /\u2064capsule=([^\u2064]+)\u2064([^\u2064]*)\u2064([^\u2064]*)\u2064/g;

export function capsuleText({ id, title, body }: Pick<CapsuleSpan, 'id' | 'title' | 'body'>): string {
  const [cleanTitle, cleanBody] = [title, body].map(text => text.replaceAll(separator, ''));
  return `${separator}capsule=${id}${separator}${cleanTitle}${separator}${cleanBody}${separator}`;
}

export function parseCapsules(text: string): CapsuleSpan[] {
  return Array.from(text.matchAll(capsulePattern), match => {
    const [fullMatch, id = '', title = '', body = ''] = match;
    return { start: match.index, end: match.index + fullMatch.length, fullMatch, id, title, body };
  });
}

/** The text with the words of its capsules in their place. */
export const expandCapsules = (text: string): string => text.replace(capsulePattern, '$3');
