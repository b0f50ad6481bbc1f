import { cut, type TextRange, tidyPromptSpacing, tokenRemovalRange } from '@/generation/prompt/spacing';

export type { TextRange };

/** A prompt after a change, and where the caret belongs in it. */
export interface PromptEdit {
  value: string;
  cursorPosition: number;
}

export function removePromptToken(text: string, range: TextRange): PromptEdit {
  const value = tidyPromptSpacing(cut(text, tokenRemovalRange(text, range)));
  return { value, cursorPosition: Math.min(range.start, value.length) };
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
