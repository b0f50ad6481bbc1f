const everyMs = 5000;

/** A machine under load may wake a timer late, but hardly by this much. */
const gapMs = 30_000;

/** Notices that the machine has slept: a timer that should have run meanwhile comes late. Answers how to stop. */
export function watchForSleep(onWake: () => void, now = Date.now): () => void {
  let last = now();
  const timer = setInterval(() => {
    const late = now() - last - everyMs;
    last = now();
    if (late > gapMs) onWake();
  }, everyMs);
  timer.unref();
  return () => clearInterval(timer);
}
