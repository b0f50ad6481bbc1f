import { renderQualityStore } from './renderQuality';

interface DeferOptions {
  isGestureActive: () => boolean;
  retryMs: number;
  maxDeferMs: number;
}

const standardOptions: DeferOptions = {
  isGestureActive: renderQualityStore.isGestureActive,
  retryMs: 500,
  maxDeferMs: 10_000,
};

/** Runs the job at once, or when the gesture ends; at the latest after ten seconds. Answers how to call it off. */
export function deferWhileGesturing(job: () => void, options: Partial<DeferOptions> = {}): () => void {
  const { isGestureActive, retryMs, maxDeferMs } = { ...standardOptions, ...options };
  let waited = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  function attempt() {
    if (!isGestureActive() || waited >= maxDeferMs) return job();
    waited += retryMs;
    timer = setTimeout(attempt, retryMs);
  }
  attempt();
  return () => clearTimeout(timer);
}
