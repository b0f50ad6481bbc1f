import { canvasViewport } from './canvasViewport';

/** What came under the pointer at once would get the second press of a double-click. */
const doubleClickMs = 350;

/**
 * Lets the canvas move by itself once the user's hand rests: on its way to the next node, it finds that where it was. Who
 * presses something else before, or turns the wheel, keeps his view. Answers how to stop.
 */
export function onceHandRests(move: () => void, panel?: HTMLElement): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listening = new AbortController();
  const { signal } = listening;
  function stop() {
    clearTimeout(timer);
    listening.abort();
  }
  function wait() {
    clearTimeout(timer);
    timer = setTimeout(() => {
      if (document.body.matches(':active') || canvasViewport.isMoving()) return wait();
      stop();
      move();
    }, doubleClickMs);
  }
  window.addEventListener('pointermove', wait, { capture: true, signal });
  for (const type of ['wheel', 'pointerdown'])
    window.addEventListener(type, ({ target }) => panel?.contains(target as Node) || stop(), {
      capture: true,
      signal,
    });
  wait();
  return stop;
}
