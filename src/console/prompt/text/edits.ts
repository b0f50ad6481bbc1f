import { tidyPromptSpacing } from '@/generation/prompt/spacing';

export interface TextRange {
  start: number;
  end: number;
}

/** A prompt after a change, and where the caret belongs in it. */
export interface PromptEdit {
  value: string;
  cursorPosition: number;
}

/** The range with the blanks and the one line break that follow it. */
export function tokenRemovalRange(text: string, { start, end }: TextRange): TextRange {
  const following = /^[ \t]*\n?/.exec(text.slice(end))?.[0] ?? '';
  return { start, end: end + following.length };
}

function cut(text: string, { start, end }: TextRange): string {
  return text.slice(0, start) + text.slice(end);
}

export function removePromptToken(text: string, range: TextRange): PromptEdit {
  const value = tidyPromptSpacing(cut(text, tokenRemovalRange(text, range)));
  return { value, cursorPosition: Math.min(range.start, value.length) };
}

export function removePromptTokens(text: string, ranges: readonly TextRange[]): PromptEdit {
  if (ranges.length === 0) return { value: text, cursorPosition: text.length };
  const rest = ranges
    .toSorted((a, b) => b.start - a.start)
    .reduce((result, range) => cut(result, tokenRemovalRange(result, range)), text);
  return { value: tidyPromptSpacing(rest), cursorPosition: 0 };
}

export function replaceRange(text: string, { start, end }: TextRange, inserted: string): PromptEdit {
  return {
    value: text.slice(0, start) + inserted + text.slice(end),
    cursorPosition: start + inserted.length,
  };
}

/** Moves a token to where the caret pointed before the move, with a blank on either side. */
export function movePromptToken(text: string, token: TextRange, caret: number): PromptEdit {
  const removed = tokenRemovalRange(text, token);
  const rest = cut(text, removed);
  const at = caret > removed.start ? Math.max(removed.start, caret - removed.end + removed.start) : caret;
  const before = rest.slice(0, at);
  const after = rest.slice(at);
  const moved = text.slice(token.start, token.end);
  const head = `${before}${/\S$/.test(before) ? ' ' : ''}${moved}${/^\S/.test(after) ? ' ' : ''}`;
  const value = tidyPromptSpacing(head + after);
  const tidyHead = tidyPromptSpacing(head);
  // Before a comma the blank after the token went again.
  return { value, cursorPosition: value.startsWith(tidyHead) ? tidyHead.length : tidyHead.length - 1 };
}

/** Cuts a typed slash command. Only the blanks at the cut are joined: paragraphs stay. */
export function removeSlashCommand(text: string, { start, end }: TextRange): PromptEdit {
  const startsWord = /(^|\s)$/.test(text.slice(0, start));
  const blanks = startsWord ? (/^[ \t]*/.exec(text.slice(end))?.[0].length ?? 0) : 0;
  return replaceRange(text, { start, end: end + blanks }, '');
}
