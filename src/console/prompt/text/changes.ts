import { findChange, followOffset } from '@/common/textChange';
import { type PromptEdit, replaceRange } from './edits';

/** Repeats the user's typing in `base` on the text that has replaced `base` meanwhile. */
export function replayTyping(base: string, typed: string, replaced: string): PromptEdit {
  const { start, end, inserted } = findChange(base, typed);
  const follow = (offset: number) => followOffset(base, replaced, offset);
  return replaceRange(replaced, { start: follow(start), end: follow(end) }, inserted);
}
