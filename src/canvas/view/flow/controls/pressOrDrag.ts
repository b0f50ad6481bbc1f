import type { MouseEvent as ReactMouseEvent } from 'react';

const dragPixels = 6;
const holdMs = 300;

interface PressOrDrag {
  onPress(): void;
  onDragStart(press: ReactMouseEvent): void;
}

/** A mouse-down handler for a button that is also a grip: holding it or moving it drags. */
export function pressOrDrag({ onPress, onDragStart }: PressOrDrag) {
  return (press: ReactMouseEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    press.stopPropagation();
    const listening = new AbortController();
    const { signal } = listening;
    const timer = setTimeout(() => settle(onDragStart), holdMs);

    function settle(outcome: (event: ReactMouseEvent) => void) {
      clearTimeout(timer);
      listening.abort();
      outcome(press);
    }
    function follow({ clientX, clientY }: MouseEvent) {
      if (Math.hypot(clientX - press.clientX, clientY - press.clientY) >= dragPixels) settle(onDragStart);
    }
    window.addEventListener('mousemove', follow, { signal });
    window.addEventListener('mouseup', () => settle(onPress), { signal });
  };
}
