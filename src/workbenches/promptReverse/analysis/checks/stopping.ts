import { isTransportError } from '@/models/transport/errors';
import { isReverseError, type PromptReverseError } from '../../asking/reverseError';

export type StoppingError = PromptReverseError & { code: 'AI_QUOTA_EXHAUSTED' | 'AI_REQUEST_FAILED' };

/**
 * No further question would be answered: the account is empty, or there is no network. The run keeps what it has, ends
 * and can go on later, instead of making do with less.
 */
export const stopsAllQuestions = (error: unknown): error is StoppingError =>
  isReverseError(error, 'AI_QUOTA_EXHAUSTED') ||
  (isReverseError(error, 'AI_REQUEST_FAILED') && isTransportError(error.cause));
