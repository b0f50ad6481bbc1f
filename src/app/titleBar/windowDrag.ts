import type { MouseEvent, PointerEvent } from 'react';
import { platformHost } from '@/platform/platformHost';

/** What can be pressed in a title bar doesn't move the window. */
const pressable = 'button, input, [role=button]';

const isPressable = (target: EventTarget) => target instanceof Element && target.closest(pressable) !== null;

/** Moves the window with the pointer; the browser behind the desktop window has no drag regions of its own. */
export function dragWindow(event: PointerEvent<HTMLElement>): void {
  if (platformHost.kind !== 'desktop' || event.button !== 0 || isPressable(event.target)) return;
  const bar = event.currentTarget;
  const left = window.screenX - event.screenX;
  const top = window.screenY - event.screenY;
  const follow = (move: globalThis.PointerEvent) => window.moveTo(left + move.screenX, top + move.screenY);
  const stop = () => {
    bar.removeEventListener('pointermove', follow);
    bar.removeEventListener('lostpointercapture', stop);
  };
  bar.setPointerCapture(event.pointerId);
  bar.addEventListener('pointermove', follow);
  bar.addEventListener('lostpointercapture', stop);
}

/** For the double click on a title bar. */
export function toggleMaximized(event: MouseEvent): void {
  if (platformHost.kind === 'desktop' && !isPressable(event.target)) void platformHost.shell.maximizeWindow();
}
