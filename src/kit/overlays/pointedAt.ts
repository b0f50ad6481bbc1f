import type { PointerEvent } from 'react';

/**
 * Handlers for what opens under the pointer. The pointer has to move on it, without a pressed button: when something
 * closes, what was behind comes to lie below a pointer that rests, or that drags something, and nobody means that.
 */
export function pointedAt(open: () => void) {
  let isEntering = false;
  return {
    onPointerEnter({ buttons }: PointerEvent): void {
      isEntering = buttons === 0;
    },
    onPointerMove(): void {
      if (isEntering) open();
      isEntering = false;
    },
  };
}
