import { TimeoutError } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { humanizeErrorText } from '@/models/errors/errorText';

/** What the user reads about something that a model should have done. */
export function readableFailure(error: unknown): string {
  if (error instanceof TimeoutError) return error.message;
  return maskSecrets(humanizeErrorText(errorMessage(error, '生成失败，请重试。')));
}
