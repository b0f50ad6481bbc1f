const signsOfUser = ['pointerdown', 'keydown', 'wheel'];

/** Good news of long work has been seen when its user has gone on in the window for a while. Answers how to stop. */
export function onceSeen(leave: () => void, readingMs = 10_000): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waiting = new AbortController();
  function start() {
    waiting.abort();
    timer = setTimeout(leave, readingMs);
  }
  for (const sign of signsOfUser)
    window.addEventListener(sign, start, { capture: true, passive: true, signal: waiting.signal });
  return () => {
    waiting.abort();
    clearTimeout(timer);
  };
}
