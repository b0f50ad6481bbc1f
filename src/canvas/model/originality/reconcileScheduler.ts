/**
 * Runs a job at once, and during the next half second only remembers the latest: a burst of changes is seen when it
 * begins and when it has ended.
 */
export function createReconcileScheduler(windowMs = 500) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pending = () => {};

  function close() {
    timer = undefined;
    pending();
  }

  return {
    request(job: () => void): void {
      const isOpen = timer !== undefined;
      clearTimeout(timer);
      pending = job;
      timer = setTimeout(close, windowMs);
      if (!isOpen) job();
    },
    cancel(): void {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
