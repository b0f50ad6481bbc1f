import { TimeoutError } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { humanizeErrorText } from '@/models/errors/errorText';
import { withWayToGoOn } from '@/models/tasks/schedule';

/** The user's text about a model's failure. */
export function readableFailure(error: unknown): string {
  if (error instanceof TimeoutError) return error.message;
  const text = maskSecrets(humanizeErrorText(errorMessage(error, '生成失败，请重试。')));
  return withWayToGoOn(text, '下次打开「数字人」时会接着等');
}
