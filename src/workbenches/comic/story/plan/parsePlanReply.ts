import { jsonrepair } from 'jsonrepair';
import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { splitThinking } from '@/generation/results/splitThinking';

/** Thrown for a reply without a usable plan. Carries the beginning of the reply, which helps to find out why. */
export class ComicPlanParseError extends Error {
  override name = 'ComicPlanParseError';
  readonly rawSnippet: string;

  constructor(message: string, reply: string) {
    super(message);
    this.rawSnippet = maskSecrets(reply).slice(0, 400);
  }
}

export interface ParsedPlan {
  plan: Record<string, unknown>;
  /** The list that the reply was cut off in, or before. */
  missing?: 'pages' | 'prompts';
}

const mostTries = 80;
const closers: Record<string, string> = { '{': '}', '[': ']' };
/** Matches what may follow the quote at a text's end. Models forget to escape quotes within a text. */
const afterText = /\s*(?:[:}\]]|$|,\s*(?:["{[\d-]|true|false|null|$))/y;

function endsText(text: string, quote: number): boolean {
  afterText.lastIndex = quote + 1;
  return afterText.test(text);
}

interface Extent {
  /** The place behind the object's last brace; nothing when the reply ends before. */
  end?: number;
  /** The end of the last whole entry, and the brackets that are open there. */
  lastWhole: { at: number; open: string };
}

/**
 * Finds the end of the object that begins at `start`. Only its own entries and those of its lists count as whole
 * entries, not deeper ones.
 */
function extentOf(text: string, start: number): Extent {
  let open = '';
  let isText = false;
  let lastWhole = { at: start + 1, open: '{' };
  for (let at = start; at < text.length; at += 1) {
    const character = text.charAt(at);
    if (isText) {
      if (character === '\\') at += 1;
      else if (character === '"' && endsText(text, at)) isText = false;
    } else if (character === '"') isText = true;
    else if (character === '{' || character === '[') open += character;
    else if (character === '}' || character === ']') {
      open = open.slice(0, -1);
      if (!open) return { end: at + 1, lastWhole };
      if (open.length <= 2) lastWhole = { at: at + 1, open };
    } else if (character === ',' && open.length <= 2) lastWhole = { at, open };
  }
  return { lastWhole };
}

function parseObject(text: string): Record<string, unknown> | undefined {
  for (const read of [() => JSON.parse(text), () => JSON.parse(jsonrepair(text))]) {
    try {
      const value: unknown = read();
      if (isRecord(value)) return value;
    } catch {
      // Try the next way of reading.
    }
  }
  return undefined;
}

const hasPages = (plan: Record<string, unknown> | undefined) =>
  Array.isArray(plan?.storyboard) && plan.storyboard.length > 0;

function missingIn(plan: Record<string, unknown>, open: string): ParsedPlan['missing'] {
  const isInList = open.length > 1;
  const last = Object.keys(plan).at(-1);
  if (isInList && last === 'storyboard') return 'pages';
  return !('pagePrompts' in plan) || (isInList && last === 'pagePrompts') ? 'prompts' : undefined;
}

/** Reads the object that begins at `start`, without the half entry at which a reply was cut off. */
function readObject(text: string, start: number, { end, lastWhole }: Extent): ParsedPlan | undefined {
  if (end !== undefined) {
    const plan = parseObject(text.slice(start, end));
    return plan && { plan };
  }
  const closing = [...lastWhole.open].toReversed().map(bracket => closers[bracket]);
  const plan = parseObject(text.slice(start, lastWhole.at) + closing.join(''));
  return plan && { plan, missing: missingIn(plan, lastWhole.open) };
}

/** Finds the plan in a model's reply, whatever stands around it and however it is broken. */
export function parsePlanReply(reply: string): ParsedPlan {
  const text = splitThinking(reply).answer.trim();
  if (!text) throw new Error('未收到生成结果，请稍后重试');
  let start = text.indexOf('{');
  if (start < 0) {
    throw new ComicPlanParseError(
      'AI 本次回复未包含方案数据，请重试；若多次出现，可在漫画的「设置 › 推理模型」中更换',
      text,
    );
  }
  let other: ParsedPlan | undefined;
  let isCutOff = false;
  for (let tries = 0; tries < mostTries && start >= 0; tries += 1) {
    const extent = extentOf(text, start);
    const found = readObject(text, start, extent);
    if (found && hasPages(found.plan)) return found;
    isCutOff ||= extent.end === undefined;
    // Objects found after an incomplete one are only parts of that.
    if (!isCutOff) other ??= found;
    start = text.indexOf('{', extent.end ?? start + 1);
  }
  if (other) return other;
  throw new ComicPlanParseError('本次生成的方案数据不完整，请减少页数或缩短文案后重试', text);
}
