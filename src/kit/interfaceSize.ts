/** By which a browser enlarges a page, title bar and all. Ctrl+0 is left to it: it brings back a size from before. */
const zoomKeys = ['+', '=', '-', '_'];

/**
 * Keeps the keys and the wheel with Ctrl from enlarging the whole interface. For the pages in which they enlarge what the
 * user works on: there they mean nothing beside that. Answers how to stop.
 */
export function keepInterfaceSize(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  function keep(event: KeyboardEvent | WheelEvent) {
    const isZoom = event instanceof WheelEvent || zoomKeys.includes(event.key);
    if (isZoom && (event.ctrlKey || event.metaKey)) event.preventDefault();
  }
  window.addEventListener('wheel', keep, { passive: false, signal });
  // Behind all others, who may have a use for the key.
  function moveToEnd() {
    window.removeEventListener('keydown', keep);
    window.addEventListener('keydown', keep, { signal });
  }
  document.addEventListener('keydown', moveToEnd, { capture: true, signal });
  return () => listening.abort();
}
