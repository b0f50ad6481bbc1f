import { afterPaint } from '@/common/async';

/**
 * Work that follows a key once that shows on the screen, or when the user does the next thing: whoever hears of that
 * finds the work done.
 */
export function startLateWork(work: () => void) {
  let isWaiting = false;
  function finish() {
    if (!isWaiting) return;
    isWaiting = false;
    work();
  }
  const listening = new AbortController();
  for (const name of ['keydown', 'pointerdown'])
    window.addEventListener(name, finish, { capture: true, signal: listening.signal });
  return {
    isWaiting: () => isWaiting,
    request() {
      if (!isWaiting) void afterPaint().then(finish);
      isWaiting = true;
    },
    /** Does what still waits. */
    stop() {
      listening.abort();
      finish();
    },
  };
}
