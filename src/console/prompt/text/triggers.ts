import { parseCapsules } from '@/canvas/model/mentions/capsules';
import type { TextRange } from './edits';

/** A sign that calls for a picker, with what was typed between it and the caret. */
export interface Trigger extends TextRange {
  filter: string;
}

function findTrigger(pattern: RegExp, text: string, caret: number): Trigger | undefined {
  // The body of a capsule is no typing.
  const from = parseCapsules(text).findLast(capsule => capsule.end <= caret)?.end ?? 0;
  const filter = pattern.exec(text.slice(from, caret))?.[1];
  return filter === undefined ? undefined : { start: caret - filter.length - 1, end: caret, filter };
}

/** Chinese is written without blanks, so the at sign may follow anything but what would make it an e-mail address. */
export function findMentionTrigger(text: string, caret: number): Trigger | undefined {
  return findTrigger(/(?<![A-Za-z0-9])[@＠]([^\s@＠，。、,.!！?？;；:：=＝\u2063]*)$/, text, caret);
}

/** In the fields of a shot the at sign begins a word. */
export function findShotMentionTrigger(text: string, caret: number): Trigger | undefined {
  return findTrigger(/(?<=^|[\s([{'"“‘])[@＠]([^\s@＠，。,.!！？\u2063]*)$/, text, caret);
}

/** A slash that begins a word; the one in 16/9 doesn't. */
export function findSlashTrigger(text: string, caret: number): Trigger | undefined {
  return findTrigger(/(?<=^|\s)\/([^\s/@＠，。,\u2063]*)$/, text, caret);
}
