/*
 * Passes errors of the page on to the host as `error.report` calls. `reportWindowErrors` listens
 * for uncaught errors and unhandled rejections, and both go out through `reportToHost`.
 */
import type { BridgeParams } from '@/common/cutBridge/methods';
import { errorMessage } from '@/common/errors';
import type { WorkbenchBridge } from './bridgeClient';

/** A report that fails is dropped: telling of that would be the next one. */
export function reportToHost(
  bridge: WorkbenchBridge | undefined,
  report: BridgeParams<'error.report'>,
): void {
  // Without a bridge the whole chain is skipped, `catch` included.
  bridge?.call('error.report', report).catch(() => {});
}

/**
 * Anything can be thrown or rejected with, and only an `Error` is asked for its stack.
 */
export const stackOf = (error: unknown) => (error instanceof Error ? error.stack : undefined);

export function reportWindowErrors(bridge: WorkbenchBridge): void {
  window.addEventListener('error', ({ message, error }) =>
    reportToHost(bridge, { source: 'lumaro/window.onerror', message, stack: stackOf(error) }),
  );
  window.addEventListener('unhandledrejection', ({ reason }) =>
    reportToHost(bridge, {
      source: 'lumaro/unhandledrejection',
      message: errorMessage(reason, String(reason)),
      stack: stackOf(reason),
    }),
  );
}
