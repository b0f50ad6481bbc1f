import { errorMessage } from '@/common/errors';
import type { HostResult, ResultWith } from '@/common/results';

interface FailureOptions {
  /** The answer's text when the failure has none. */
  fallback?: string;
  report?: (error: unknown) => void;
}

/** A handler for `work`: its payload makes the answer of a success, and what it throws that of a failure. */
export function resultOf<Args extends unknown[], Payload extends object>(
  work: (...args: Args) => Promise<Payload> | Payload,
  options?: FailureOptions,
): (...args: Args) => Promise<ResultWith<Payload>>;
export function resultOf<Args extends unknown[]>(
  work: (...args: Args) => Promise<void> | void,
  options?: FailureOptions,
): (...args: Args) => Promise<HostResult>;
export function resultOf<Args extends unknown[]>(
  work: (...args: Args) => unknown,
  { fallback, report }: FailureOptions = {},
) {
  return async (...args: Args) => {
    try {
      return { success: true, ...((await work(...args)) as object | undefined) };
    } catch (error) {
      report?.(error);
      return { success: false, error: errorMessage(error, fallback) };
    }
  };
}
