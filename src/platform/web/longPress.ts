const restMs = 500;
/** A finger is never quite still. */
const slack = 10;

const isTextField = (target: EventTarget | null) =>
  target instanceof Element && target.closest('input, textarea, [contenteditable="true"]') !== null;

/**
 * Opens menus by a long press, for whoever has no second mouse button. Only browsers of iPads and iPhones need it: the
 * others send `contextmenu` by themselves. Answers how to stop.
 */
export function startLongPress(): () => void {
  if (!CSS.supports('-webkit-touch-callout', 'none')) return () => {};
  const listening = new AbortController();
  const options = { capture: true, passive: false, signal: listening.signal };
  let timer: ReturnType<typeof setTimeout> | undefined;
  let start: Touch | undefined;
  let hasOpened = false;

  function open({ target, clientX, clientY, identifier }: Touch) {
    hasOpened = true;
    const place = { clientX, clientY, bubbles: true, cancelable: true };
    // Whoever has begun to drag lets go.
    target.dispatchEvent(new TouchEvent('touchcancel', { ...place, changedTouches: start ? [start] : [] }));
    target.dispatchEvent(new PointerEvent('pointercancel', { ...place, pointerId: identifier }));
    target.dispatchEvent(new MouseEvent('contextmenu', { ...place, button: 2, view: window }));
  }
  function forget() {
    clearTimeout(timer);
    start = undefined;
  }
  function begin({ touches, target }: TouchEvent) {
    forget();
    hasOpened = false;
    const [touch] = touches;
    if (!touch || touches.length > 1 || isTextField(target)) return;
    start = touch;
    timer = setTimeout(() => open(touch), restMs);
  }
  function move({ touches: [touch] }: TouchEvent) {
    if (touch && start && Math.hypot(touch.clientX - start.clientX, touch.clientY - start.clientY) > slack)
      forget();
  }
  /** What follows would move the node, or close the menu. */
  function swallow(event: Event) {
    if (!hasOpened || !event.isTrusted) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  window.addEventListener('touchstart', begin, options);
  window.addEventListener('touchmove', move, options);
  for (const name of ['touchend', 'touchcancel']) window.addEventListener(name, forget, options);
  for (const name of ['touchmove', 'touchend', 'pointermove', 'pointerup', 'mousedown', 'mouseup', 'click'])
    window.addEventListener(name, swallow, options);
  return () => {
    forget();
    listening.abort();
  };
}
