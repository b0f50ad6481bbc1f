import { errorExcerpt } from '@/common/errors';
import { createLog } from '@/common/log';
import { isTransportError, type RequestStage, statusOf } from './errors';
import { mayBeCharged } from './failure';
import { pause } from './pause';

const log = createLog('GenTask');

export interface RetryOptions {
  /** Which failures may pass by themselves. Everything else is thrown at once. */
  isTransient?: (error: unknown) => boolean;
  /** The waits in milliseconds; their number is the number of retries. */
  delays?: readonly number[];
  stage?: RequestStage;
}

const defaultDelays = [1000, 2000, 4000];

/**
 * Rate limits, passing faults of servers and networks, and bodies that were cut or came from a proxy's error page, whoever
 * wrapped the error.
 */
export function isTransientFailure(error: unknown): boolean {
  if (mayBeCharged(error)) return false;
  if (isTransportError(error) || error instanceof SyntaxError) return true;
  const status = statusOf(error);
  if (status === undefined)
    return error instanceof Error && error.cause !== undefined && isTransientFailure(error.cause);
  return status === 408 || status === 425 || status === 429 || status >= 500;
}

const isUnsupported = (error: unknown) => isTransportError(error) && error.code === 'PLATFORM_UNSUPPORTED';

/**
 * Runs the operation again after transient failures. For questions only: what starts a paid task goes through
 * `submitPaid`, or names with `isTransient` the failures that prove that nothing was accepted.
 */
export async function withHttpRetry<Result>(
  operation: () => Promise<Result>,
  { isTransient = isTransientFailure, delays = defaultDelays, stage }: RetryOptions = {},
): Promise<Result> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await operation();
    } catch (error) {
      const delay = delays[attempt];
      if (delay === undefined || isUnsupported(error) || !isTransient(error)) throw error;
      const message = errorExcerpt(error, 200);
      log.warn(
        `http-retry stage=${stage ?? ''} attempt=${attempt + 1}/${delays.length} delayMs=${delay} msg=${message}`,
      );
      await pause(delay);
    }
  }
}
