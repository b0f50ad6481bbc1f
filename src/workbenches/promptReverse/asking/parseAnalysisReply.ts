import { isRecord } from '@/common/isRecord';
import { withoutCodeFence } from '@/common/texts';
import { parseJson } from '@/models/tasks/readFields';
import type { Fields } from '../records';
import { PromptReverseError } from './reverseError';

export const invalidReplyText = 'AI 返回内容不是有效 JSON。';

/** Reads the JSON object in a model's answer, which may stand in a code fence or between explanations. */
export function parseAnalysisReply(text: string): Fields {
  const inside = withoutCodeFence(text);
  const whole = parseJson(inside);
  if (isRecord(whole)) return whole;
  const span = parseJson(inside.slice(inside.indexOf('{'), inside.lastIndexOf('}') + 1));
  if (isRecord(span)) return span;
  throw new PromptReverseError('AI_RESPONSE_INVALID', invalidReplyText);
}
