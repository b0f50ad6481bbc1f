const pauseMs = 15_000;

/** Calls back when the network is back, or after a while: not every outage is the network's. Answers how to stop. */
export function retryLater(retry: () => void): () => void {
  function stop() {
    clearTimeout(timer);
    window.removeEventListener('online', now);
  }
  function now() {
    stop();
    retry();
  }
  const timer = setTimeout(now, pauseMs);
  window.addEventListener('online', now);
  return stop;
}

/** For code that works behind the screen: loads it, as often as that takes. Answers how to give up. */
export function loadInBackground<Module>(
  load: () => Promise<Module>,
  start: (loaded: Module) => unknown,
): () => void {
  let isWanted = true;
  let stopWaiting: (() => void) | undefined;
  function attempt() {
    load().then(
      loaded => isWanted && start(loaded),
      () => {
        if (isWanted) stopWaiting = retryLater(attempt);
      },
    );
  }
  attempt();
  return () => {
    isWanted = false;
    stopWaiting?.();
  };
}
