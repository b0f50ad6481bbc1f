import { boundMentionText, boundPattern } from '@/canvas/model/mentions/parseMentions';
import { findTimeSpans, timeSpanProblem } from '@/console/prompt/text/timeSpans';
import { type PromptToken, plainToken } from '@/console/prompt/text/tokens';
import type { TtsHistoryEntry } from '../records';

/** The text that an engine reads in place of a voice's chip, by the voice's id: "@音频1". */
export type MentionMap = Readonly<Record<string, string>>;

/** A voice cited in a script. Whatever its name holds, it stays one chip. */
export const voiceMention = ({ id, name }: { id: string; name: string }): string =>
  boundMentionText(name.replace(/[@＠\r\n\u2063]/g, '') || '音色', id.replaceAll('\u2063', ''));

/** The script as it is counted, sent and kept: without a mention for its voice a chip is nothing. */
export function plainScript(script: string, mentions: MentionMap = {}): string {
  const mentionOf = (id: string) => (Object.hasOwn(mentions, id) ? mentions[id] : '') ?? '';
  return script
    .replace(boundPattern, (_, _name: string, id: string) => mentionOf(id))
    .replaceAll('[:]', '')
    .replace(/\n{3,}/g, '\n\n');
}

/** A character outside the basic plane counts once, in every limit of the editor. */
export const countScriptChars = (text: string): number =>
  text.length - (text.match(/[\ud800-\udbff][\udc00-\udfff]/g)?.length ?? 0);

/** The script of a history entry as the user wrote it. */
export function scriptBodyOf({ text, config }: Pick<TtsHistoryEntry, 'text' | 'config'>): string {
  if (!config) return text;
  const { dialogTurns, bodyText, speechMode, instruction, context } = config;
  if (dialogTurns?.length) return dialogTurns.map(turn => turn.text).join('\n');
  if (typeof bodyText === 'string') return bodyText;
  const without = (marker: string) => (text.startsWith(marker) ? text.slice(marker.length) : text);
  if (speechMode === 'instruct' && instruction) return without(`[${instruction}] `);
  if (speechMode === 'context' && context) return without(`【上文：${context}】 `);
  return text;
}

/** Tells what is wrong with the time spans of a plain script; empty when nothing is. */
export function timeSpanProblems(plain: string): string {
  const problems = findTimeSpans(plain).flatMap(span => {
    const problem = timeSpanProblem(span);
    if (!problem) return [];
    return problem === 'reversed'
      ? `时间戳「${span.text}」的结束时间早于开始时间`
      : `时间戳「${span.text}」没填开始时间`;
  });
  return problems.join('；');
}

/** The ids of the cited voices, in order. */
export const citedVoices = (script: string): string[] => [
  ...new Set(Array.from(script.matchAll(boundPattern), match => match[2] ?? '')),
];

/**
 * The script as the editor shows it: text, voices and, where the engine knows them, time spans. The chip of a voice that
 * the engine doesn't get says so.
 */
export function tokenizeScript(script: string, hasTimeSpans: boolean, mentions?: MentionMap): PromptToken[] {
  const cited = Array.from(script.matchAll(boundPattern), match => ({
    text: match[0],
    start: match.index,
    chip: {
      isMention: true,
      matched: !mentions || Object.hasOwn(mentions, match[2] ?? ''),
      mentionName: match[1],
      mentionAssetId: match[2],
    },
  }));
  const spans = (hasTimeSpans ? findTimeSpans(script) : []).map(({ text, index, start, end }) => ({
    text,
    start: index,
    chip: { isMention: false, matched: true, timeSpan: { start, end } },
  }));
  const tokens: PromptToken[] = [];
  let last = 0;
  for (const { text, start, chip } of [...cited, ...spans].sort((a, b) => a.start - b.start)) {
    // A span inside a voice's name is part of the name.
    if (start < last) continue;
    const end = start + text.length;
    tokens.push(...plainToken(script.slice(last, start), last), { text, start, end, ...chip });
    last = end;
  }
  return [...tokens, ...plainToken(script.slice(last), last)];
}

export interface ScriptLimit {
  max: number;
  mentions?: MentionMap;
}

export const fitsLimit = (script: string, { max, mentions }: ScriptLimit): boolean =>
  // Marks only add to a script: short ones needn't be counted.
  script.length <= max || countScriptChars(plainScript(script, mentions)) <= max;

/** As much of the inserted text as the limit leaves room for. No character is split. */
export function fitInsertion(before: string, inserted: string, after: string, limit: ScriptLimit): string {
  if (fitsLimit(before + inserted + after, limit)) return inserted;
  const characters = Array.from(inserted);
  let [low, high] = [0, characters.length];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (fitsLimit(before + characters.slice(0, middle).join('') + after, limit)) low = middle;
    else high = middle - 1;
  }
  return characters.slice(0, low).join('');
}
