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

  function forget() {
    clearTimeout(timer);
    start = undefined;
    hasOpened = false;
  }
  function open(touch: Touch) {
    const { target, clientX, clientY, identifier } = touch;
    const place = { clientX, clientY, bubbles: true, cancelable: true };
    // Whoever has begun to drag lets go.
    target.dispatchEvent(new TouchEvent('touchcancel', { ...place, changedTouches: [touch] }));
    target.dispatchEvent(new PointerEvent('pointercancel', { ...place, pointerId: identifier }));
    hasOpened = true;
    target.dispatchEvent(new MouseEvent('contextmenu', { ...place, button: 2, view: window }));
  }
  function begin({ touches, target }: TouchEvent) {
    forget();
    const [touch] = touches;
    if (!touch || touches.length > 1 || isTextField(target)) return;
    start = touch;
    timer = setTimeout(() => open(touch), restMs);
  }
  /** What follows would move the node, or close the menu. */
  function swallow(event: Event) {
    if (!hasOpened) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  function move(event: TouchEvent) {
    const [touch] = event.touches;
    if (touch && start && Math.hypot(touch.clientX - start.clientX, touch.clientY - start.clientY) > slack)
      forget();
    swallow(event);
  }
  function end(event: TouchEvent) {
    swallow(event);
    forget();
  }

  window.addEventListener('touchstart', begin, options);
  window.addEventListener('touchmove', move, options);
  window.addEventListener('touchend', end, options);
  window.addEventListener('touchcancel', forget, options);
  for (const name of ['pointermove', 'pointerup']) window.addEventListener(name, swallow, options);
  return () => {
    forget();
    listening.abort();
  };
}
