import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { splitThinking } from '@/generation/results/splitThinking';
import { parseWritten, readWritten, type WrittenJson } from '@/models/text/answerJson';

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

const hasPages = (plan: Record<string, unknown> | undefined) =>
  Array.isArray(plan?.storyboard) && plan.storyboard.length > 0;

function missingIn(plan: Record<string, unknown>, open: string): ParsedPlan['missing'] {
  const isInList = open.length > 1;
  const last = Object.keys(plan).at(-1);
  if (isInList && last === 'storyboard') return 'pages';
  return !('pagePrompts' in plan) || (isInList && last === 'pagePrompts') ? 'prompts' : undefined;
}

/** Reads an object without the half entry at which a reply was cut off. */
function readObject({ json, end, lastWhole }: WrittenJson): ParsedPlan | undefined {
  const closing = [...lastWhole.open].toReversed().map(bracket => closers[bracket]);
  const plan = parseWritten(end === undefined ? json.slice(0, lastWhole.at) + closing.join('') : json);
  if (!isRecord(plan)) return undefined;
  return end === undefined ? { plan, missing: missingIn(plan, lastWhole.open) } : { plan };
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
    const written = readWritten(text, start);
    const found = readObject(written);
    if (found && hasPages(found.plan)) return found;
    isCutOff ||= written.end === undefined;
    // Objects found after an incomplete one are only parts of that.
    if (!isCutOff) other ??= found;
    start = text.indexOf('{', written.end ?? start + 1);
  }
  if (other) return other;
  throw new ComicPlanParseError('本次生成的方案数据不完整，请减少页数或缩短文案后重试', text);
}
