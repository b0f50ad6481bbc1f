import type { Caption, SubtitleParseResult } from '../records';
import { linesOf } from './lines';

const timeTags = /\[(\d+):(\d\d?(?:\.\d+)?)\]/g;
const wordTimes = /<\d+:\d\d?(?:\.\d+)?>/g;
const lastLineSeconds = 5;

/** Lyrics say when a line begins. It ends with the next time, whether that has words or not. */
export function parseLrc({
  input,
  totalDurationSeconds,
}: {
  input: string;
  totalDurationSeconds: number;
}): SubtitleParseResult {
  const textsAt = new Map<number, Set<string>>();
  let offset = 0;
  let skippedCueCount = 0;
  for (const line of linesOf(input)) {
    const offsetTag = /^\[offset:\s*([+-]?\d+)\s*\]$/i.exec(line);
    if (offsetTag) offset = Number(offsetTag[1]) / 1000;
    const tags = [...line.matchAll(timeTags)];
    if (tags.length === 0 && !/^\[[a-z]+:.*\]$/i.test(line)) skippedCueCount++;
    const text = line.replace(timeTags, '').replace(wordTimes, '').trim();
    for (const [, minutes, seconds] of tags) {
      const time = Number(minutes) * 60 + Number(seconds);
      textsAt.set(time, (textsAt.get(time) ?? new Set<string>()).add(text));
    }
  }

  const groups = [...textsAt].sort(([a], [b]) => a - b);
  const captions = groups.flatMap(([time, texts], at): Caption[] => {
    const text = [...texts].filter(Boolean).join('\n');
    const startTime = Math.max(0, time - offset);
    const next = groups[at + 1];
    const latest = totalDurationSeconds > startTime ? totalDurationSeconds : Infinity;
    const end = next ? next[0] - offset : Math.min(startTime + lastLineSeconds, latest);
    return text && end > 0 ? [{ text, startTime, duration: end - startTime }] : [];
  });
  const warnings = captions.length > 0 ? ['LRC 只有开始时间，每句结束按下一句开始推算，请检查时间轴。'] : [];
  return { captions, skippedCueCount, warnings };
}
