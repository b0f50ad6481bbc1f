import type { MouseEvent, PointerEvent } from 'react';
import { platformHost } from '@/platform/platformHost';

/** The parts of a title bar that can be pressed, and don't move the window. */
const pressable = 'button, input, [role=button]';

/** React also hands a bar the events of the dialogs that were opened from it. */
const isOnBar = ({ target, currentTarget }: MouseEvent) =>
  target instanceof Element && currentTarget.contains(target) && !target.closest(pressable);

/** A double click moves the pointer a little, and must not move the window. */
const smallestMove = 6;

/** Restoring a maximised window makes it narrower: the pointer stays on the bar, beside the buttons. */
const besideButtons = 180;

/** Moves the window with the pointer; the browser behind the desktop window has no drag regions of its own. */
export function dragWindow(event: PointerEvent): void {
  if (platformHost.kind !== 'desktop' || event.button !== 0 || !isOnBar(event)) return;
  const { screenX, screenY } = event;
  const grip = { x: screenX - window.screenX, y: screenY - window.screenY };
  const released = new AbortController();
  const { signal } = released;
  let isMoving = false;
  const follow = (move: globalThis.PointerEvent) => {
    isMoving ||= Math.hypot(move.screenX - screenX, move.screenY - screenY) >= smallestMove;
    if (!isMoving) return;
    globalThis.DesktopBridge?.frame?.setBounds({
      left: move.screenX - Math.min(grip.x, window.outerWidth - besideButtons),
      top: move.screenY - grip.y,
    });
  };
  window.addEventListener('pointermove', follow, { signal });
  window.addEventListener('pointerup', () => released.abort(), { signal });
  window.addEventListener('pointercancel', () => released.abort(), { signal });
}

/** For the double click on a title bar. A studio in the user's browser has no window of its own. */
export function toggleMaximized(event: MouseEvent): void {
  if (isOnBar(event)) void globalThis.DesktopBridge?.maximizeWindow?.();
}
