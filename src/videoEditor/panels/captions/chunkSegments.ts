import type { TranscriptSegment } from '@/common/cutBridge/methods';
import type { Caption } from './records';

/** Cuts recognised speech into captions that are short enough to read, and long enough too. None overlap. */
export function chunkSegmentsToCaptions({
  segments,
  wordsPerChunk = 8,
  minDuration = 0.8,
}: {
  segments: TranscriptSegment[];
  wordsPerChunk?: number;
  minDuration?: number;
}): Caption[] {
  const captions: Caption[] = [];
  let lastEnd = 0;
  for (const { text, start, end } of segments) {
    const words = text.split(/\s+/).filter(Boolean);
    for (let at = 0; at < words.length; at += wordsPerChunk) {
      const chunk = words.slice(at, at + wordsPerChunk);
      const startTime = Math.max(start, lastEnd);
      const duration = Math.max(minDuration, ((end - start) * chunk.length) / words.length);
      captions.push({ text: chunk.join(' '), startTime, duration });
      lastEnd = startTime + duration;
    }
  }
  return captions;
}
