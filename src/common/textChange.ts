interface TextChange {
  start: number;
  end: number;
  inserted: string;
}

/** The one stretch of `before` that has to be replaced to get `after`. */
export function findChange(before: string, after: string): TextChange {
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
