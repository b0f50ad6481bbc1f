import type { PointerEvent } from 'react';

/**
 * A press moves the focus only after everybody has heard of it. Left at once, a field ends its own step of
 * the history before the press begins the next one.
 */
export function leaveOtherFocus({ target }: Pick<PointerEvent, 'target'>): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && !(target instanceof Node && focused.contains(target))) focused.blur();
}
