import type { PointerEvent } from 'react';

/**
 * Takes the focus from another field at once. The browser would do so only after all handlers of the press, too late
 * for the field to end its own step of the history before the press begins the next one.
 */
export function leaveOtherFocus({ target }: Pick<PointerEvent, 'target'>): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && !(target instanceof Node && focused.contains(target))) focused.blur();
}
