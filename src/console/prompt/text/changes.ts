import { type PromptEdit, replaceRange, type TextRange } from './edits';

/** The one stretch of `before` that has to be replaced to get `after`. */
export function findChange(before: string, after: string): TextRange & { inserted: string } {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let kept = 0;
  while (kept < shorter - start && before.at(-1 - kept) === after.at(-1 - kept)) kept++;
  return { start, end: before.length - kept, inserted: after.slice(start, after.length - kept) };
}

/** Where a place of `before` is in `after`. One inside the change ends up behind it. */
export function followOffset(before: string, after: string, offset: number): number {
  const { start, end, inserted } = findChange(before, after);
  if (offset >= end) return offset + after.length - before.length;
  return offset <= start ? offset : start + inserted.length;
}

/** What the user typed into `base`, typed into the text that has replaced `base` meanwhile. */
export function replayTyping(base: string, typed: string, replaced: string): PromptEdit {
  const { start, end, inserted } = findChange(base, typed);
  const follow = (offset: number) => followOffset(base, replaced, offset);
  return replaceRange(replaced, { start: follow(start), end: follow(end) }, inserted);
}
