/** Starts a timer; answers how to stop it. */
type Scheduler = (run: () => void, ms: number) => () => void;

const pageTimer: Scheduler = (run, ms) => {
  const timer = setTimeout(run, ms);
  return () => clearTimeout(timer);
};

/**
 * Gathers values and hands them over together. The first change starts the timer and later ones don't restart it, so
 * that a steady stream of changes is written too.
 */
export function createDebouncedBatch<Key, Value>({
  intervalMs,
  flush,
  scheduler = pageTimer,
}: {
  intervalMs: number;
  flush(entries: [Key, Value][]): Promise<void>;
  scheduler?: Scheduler;
}) {
  const pending = new Map<Key, Value>();
  let stopTimer: (() => void) | undefined;
  let flushing: Promise<unknown> = Promise.resolve();

  function clearTimer() {
    stopTimer?.();
    stopTimer = undefined;
  }

  /** Hands over everything that is pending, now. Settles when all that was ever handed over is done. */
  async function flushNow() {
    clearTimer();
    if (pending.size > 0) {
      const entries = [...pending];
      pending.clear();
      flushing = Promise.allSettled([flushing, flush(entries)]);
    }
    await flushing;
  }

  return {
    /** Replaces a pending value of the same key. */
    schedule(key: Key, value: Value) {
      pending.set(key, value);
      stopTimer ??= scheduler(() => void flushNow(), intervalMs);
    },
    remove(key: Key) {
      pending.delete(key);
      if (pending.size === 0) clearTimer();
    },
    flushNow,
    pendingSize: () => pending.size,
  };
}
