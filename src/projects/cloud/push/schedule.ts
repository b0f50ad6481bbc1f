const pauseMs = 10_000;
const retryDelays = [5000, 15_000, 30_000, 60_000, 120_000, 300_000];

/** How a push has ended. */
export type PushOutcome = 'done' | 'again' | { retryAfterMs?: number };

/** When projects are pushed: one push of a project at a time, after a pause in its saves, and again after a failure. */
export function createPushSchedule(push: (id: string) => Promise<PushOutcome>) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  const running = new Map<string, Promise<void>>();
  const again = new Set<string>();
  const attempts = new Map<string, number>();
  let isStopped = false;

  function cancel(id: string) {
    clearTimeout(timers.get(id));
    timers.delete(id);
  }

  function pushAfter(id: string, ms: number) {
    cancel(id);
    if (!isStopped) timers.set(id, setTimeout(pushNow, ms, id));
  }

  async function run(id: string) {
    do {
      again.delete(id);
      cancel(id);
      const outcome = await push(id);
      if (outcome === 'again') again.add(id);
      else if (outcome === 'done') attempts.delete(id);
      else {
        const failed = attempts.get(id) ?? 0;
        attempts.set(id, failed + 1);
        const delay = retryDelays[Math.min(failed, retryDelays.length - 1)] ?? 0;
        pushAfter(id, Math.max(delay, outcome.retryAfterMs ?? 0));
      }
    } while (again.has(id) && !isStopped);
    running.delete(id);
  }

  async function pushNow(id: string): Promise<void> {
    if (isStopped) return;
    cancel(id);
    if (running.has(id)) again.add(id);
    else running.set(id, run(id));
    await running.get(id);
  }

  return {
    pushNow,
    touch: (id: string) => pushAfter(id, pauseMs),

    /** Pushes what waits for its pause; what waits for another try isn't hurried. */
    async flush(): Promise<void> {
      for (const id of [...timers.keys()]) if (!attempts.has(id)) void pushNow(id);
      await Promise.all(running.values());
    },

    stop() {
      isStopped = true;
      for (const id of [...timers.keys()]) cancel(id);
    },
  };
}
