import type { MouseEvent, PointerEvent } from 'react';
import { platformHost } from '@/platform/platformHost';

/** What can be pressed in a title bar doesn't move the window. */
const pressable = 'button, input, [role=button]';

const isPressable = (target: EventTarget) => target instanceof Element && target.closest(pressable) !== null;

/** Moves the window with the pointer; the browser behind the desktop window has no drag regions of its own. */
export function dragWindow(event: PointerEvent): void {
  if (platformHost.kind !== 'desktop' || event.button !== 0 || isPressable(event.target)) return;
  const left = window.screenX - event.screenX;
  const top = window.screenY - event.screenY;
  const released = new AbortController();
  const { signal } = released;
  const follow = (move: globalThis.PointerEvent) =>
    globalThis.DesktopBridge?.frame?.setBounds({ left: left + move.screenX, top: top + move.screenY });
  window.addEventListener('pointermove', follow, { signal });
  window.addEventListener('pointerup', () => released.abort(), { signal });
  window.addEventListener('pointercancel', () => released.abort(), { signal });
}

/** For the double click on a title bar. */
export function toggleMaximized(event: MouseEvent): void {
  if (platformHost.kind === 'desktop' && !isPressable(event.target)) void platformHost.shell.maximizeWindow();
}
