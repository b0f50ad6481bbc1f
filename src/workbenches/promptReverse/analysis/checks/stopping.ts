import { isTransportError } from '@/models/transport/errors';
import { isReverseError, type PromptReverseError } from '../../asking/reverseError';

export type StoppingError = PromptReverseError & { code: 'AI_QUOTA_EXHAUSTED' | 'AI_REQUEST_FAILED' };

/**
 * Whether an error stops all questions: the account is empty, or there is no network. Such a run saves its answers and
 * ends, to go on later, instead of finishing with gaps.
 */
export const stopsAllQuestions = (error: unknown): error is StoppingError =>
  isReverseError(error, 'AI_QUOTA_EXHAUSTED') ||
  (isReverseError(error, 'AI_REQUEST_FAILED') && isTransportError(error.cause));
