import type { TranscriptSegment } from '@/common/cutBridge/methods';
import { cutLongLine } from '@/common/subtitleLines';
import type { Caption } from './records';

/** Lines of a few words. They share the segment's time, which ends at the latest where the next one begins. */
function linesOf({ text, start, end }: TranscriptSegment, next: number, wordsPerChunk: number) {
  const words = text.split(/\s+/).filter(Boolean);
  const length = Math.max(0, Math.min(end, next) - start);
  const timeAt = (word: number) => start + (length * Math.min(word, words.length)) / words.length;
  const lines: TranscriptSegment[] = [];
  for (let from = 0; from < words.length; from += wordsPerChunk) {
    const to = from + wordsPerChunk;
    const line = { text: words.slice(from, to).join(' '), start: timeAt(from), end: timeAt(to) };
    lines.push(...cutLongLine(line));
  }
  return lines;
}

/**
 * Cuts recognised speech into captions that are short enough to read, and long enough too. None overlap: one may begin
 * later than its words, but ends with them, so that the next ones are in time again.
 */
export function chunkSegmentsToCaptions({
  segments,
  wordsPerChunk = 8,
  minDuration = 0.8,
}: {
  segments: TranscriptSegment[];
  wordsPerChunk?: number;
  minDuration?: number;
}): Caption[] {
  const lines = segments.flatMap((segment, index) =>
    linesOf(segment, segments[index + 1]?.start ?? Infinity, wordsPerChunk),
  );
  let lastEnd = 0;
  return lines.map(({ text, start, end }) => {
    const startTime = Math.max(start, lastEnd);
    lastEnd = Math.max(end, startTime + minDuration);
    return { text, startTime, duration: lastEnd - startTime };
  });
}
