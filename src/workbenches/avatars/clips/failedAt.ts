import { errorMessage } from '@/common/errors';
import { markOutcomeText, mayBeCharged, withoutOutcomeMark } from '@/models/transport/failure';

/** The failure with what has failed in front. One that may have been charged stays marked. */
export function failedAt(what: string, cause: unknown): Error {
  const text = `${what}：${withoutOutcomeMark(errorMessage(cause)) || '未知原因'}`;
  return new Error(mayBeCharged(cause) ? markOutcomeText(text) : text, { cause });
}
