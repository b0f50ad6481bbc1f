import type { Caption, SubtitleParseResult } from '../records';
import { linesOf, parseClockTime } from './lines';

/** What converters put into the text: tags as of web pages, and ASS overrides. */
const tags = /<\/?(?:[ibus]|font)\b[^>]*>|\{\\[^}]*\}/gi;

function parseCue(block: string): Caption | undefined {
  const lines = linesOf(block.replace(tags, ''));
  const [timing = '', ...text] = lines[0]?.includes('-->') ? lines : lines.slice(1);
  const [, start, end] = /^(\S+)\s*-->\s*(\S+)/.exec(timing) ?? [];
  const startTime = parseClockTime(start);
  const duration = parseClockTime(end) - startTime;
  return duration > 0 && text.length > 0 ? { text: text.join('\n'), startTime, duration } : undefined;
}

export function parseSrt({ input }: { input: string }): SubtitleParseResult {
  const cues = input
    .replace(/\r\n?/g, '\n')
    .replace(/^[^\S\n]+$/gm, '')
    .trim()
    .split(/\n{2,}/)
    .filter(Boolean)
    .map(parseCue);
  const captions = cues.filter(cue => cue !== undefined);
  return { captions, skippedCueCount: cues.length - captions.length, warnings: [] };
}
