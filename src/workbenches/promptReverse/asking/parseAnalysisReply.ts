import { objectInAnswer } from '@/models/text/answerJson';
import type { Fields } from '../records';
import { PromptReverseError } from './reverseError';

export const invalidReplyText = 'AI 返回内容不是有效 JSON。';

/** Reads the JSON object in a model's answer. */
export function parseAnalysisReply(text: string): Fields {
  const found = objectInAnswer(text);
  if (found) return found;
  throw new PromptReverseError('AI_RESPONSE_INVALID', invalidReplyText);
}
