const signsOfUser = ['pointerdown', 'keydown', 'wheel'];

/**
 * A press inside a frame, as in the film editor, is heard there alone. The browser tells of it for five seconds, so that
 * after six none from before the news counts.
 */
const pressMs = 6000;

/** Good news of long work has been seen when its user has gone on in the window for a while. Answers how to stop. */
export function onceSeen(leave: () => void, readingMs = 10_000): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waiting = new AbortController();
  const presses = setInterval(() => navigator.userActivation.isActive && start(), pressMs);
  function stop() {
    waiting.abort();
    clearInterval(presses);
    clearTimeout(timer);
  }
  function start() {
    stop();
    timer = setTimeout(leave, readingMs);
  }
  for (const sign of signsOfUser)
    window.addEventListener(sign, start, { capture: true, passive: true, signal: waiting.signal });
  return stop;
}
