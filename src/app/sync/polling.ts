import { every } from '@/common/every';
import { listen } from '@/common/listen';
import { together } from '@/common/together';

/** Users switch between windows often. */
const spacingMs = 10_000;

interface Polling {
  everyMs: number;
  /** Catches its own failures. */
  check(): Promise<unknown>;
  /** Runs at the start. */
  first?(): Promise<unknown>;
}

/** Looks at the cloud now and then, and when the user comes back: one look at a time, none in a hidden page. */
export function startPolling({ everyMs, check, first }: Polling): () => void {
  let isRunning = false;
  let startedAt = Number.NEGATIVE_INFINITY;

  async function run(work: Polling['check']) {
    if (isRunning || document.hidden) return;
    isRunning = true;
    startedAt = Date.now();
    await work().finally(() => {
      isRunning = false;
    });
  }
  function checkOnReturn() {
    if (Date.now() - startedAt >= spacingMs) void run(check);
  }

  if (first) void run(first);
  return together(
    every(everyMs, () => run(check)),
    listen(window, 'focus', checkOnReturn),
    listen(document, 'visibilitychange', checkOnReturn),
  );
}
