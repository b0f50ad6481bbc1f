import { errorMessage } from '@/common/errors';
import { mainLog } from './mainLog';

const describeError = (error: unknown) =>
  (error instanceof Error && error.stack) || errorMessage(error, 'unknown');

/** A reader that has gone, such as a closed terminal or a page that was left: nothing of the host is broken. */
function isBenignError(error: unknown): boolean {
  const { code } = (error ?? {}) as { code?: unknown };
  return ['EPIPE', 'ECONNRESET', 'ERR_STREAM_PREMATURE_CLOSE', 'ERR_STREAM_DESTROYED'].includes(String(code));
}

/** Logs what nobody caught. Anything that isn't benign ends the application. */
export function installProcessErrorHandlers(exit: (code: number) => void): void {
  // A closed terminal must not fail each line that tells of its failure.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
  process.on('uncaughtException', error => {
    const isBenign = isBenignError(error);
    mainLog(
      isBenign ? 'warn' : 'error',
      isBenign ? 'main-uncaught-benign' : 'main-uncaught',
      describeError(error),
    );
    if (!isBenign) exit(1);
  });
  process.on('unhandledRejection', reason =>
    mainLog('error', 'main-unhandled-rejection', describeError(reason)),
  );
}
