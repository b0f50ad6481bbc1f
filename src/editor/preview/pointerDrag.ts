import { type PointerEvent as ReactPointerEvent, useEffect, useState } from 'react';
import { registerInteractionCancel } from '../actions/interactionCancel';

export type Press = Pick<ReactPointerEvent, 'pointerId' | 'clientX' | 'clientY' | 'currentTarget'>;

/** A click is a release before the pointer got past the threshold. */
export type DragOutcome = 'click' | 'release' | 'cancel';

export interface DragHandlers {
  /** How far the pointer travels before it counts as moved, in screen pixels. */
  threshold?: number;
  onMove(event: PointerEvent): void;
  onEnd?(outcome: DragOutcome): void;
}

/** Follows one pointer from its press to its release. Escape cancels. */
export class PointerDrag {
  private finish?: (outcome: DragOutcome) => void;

  start(
    { currentTarget: target, pointerId, clientX, clientY }: Press,
    { threshold = 0, onMove, onEnd }: DragHandlers,
  ): void {
    this.cancel();
    const listening = new AbortController();
    const unregister = registerInteractionCancel({ fn: this.cancel });
    let hasMoved = false;

    this.finish = outcome => {
      this.finish = undefined;
      listening.abort();
      unregister();
      if (target.hasPointerCapture(pointerId)) target.releasePointerCapture(pointerId);
      onEnd?.(outcome);
    };

    // On the window, since a handle may vanish while it is dragged.
    const on = (type: 'pointermove' | 'pointerup' | 'pointercancel', handle: (event: PointerEvent) => void) =>
      window.addEventListener(type, event => event.pointerId === pointerId && handle(event), {
        signal: listening.signal,
      });
    const release = () => this.finish?.(hasMoved ? 'release' : 'click');
    on('pointermove', event => {
      // Without a handle to hold the pointer, it was let go outside the page.
      if (event.buttons === 0) return release();
      hasMoved ||= Math.hypot(event.clientX - clientX, event.clientY - clientY) > threshold;
      if (hasMoved) onMove(event);
    });
    on('pointerup', release);
    on('pointercancel', this.cancel);
    // In full screen the browser keeps Escape to itself, and moves the picture away under the pointer.
    document.addEventListener('fullscreenchange', this.cancel, { signal: listening.signal });
    target.setPointerCapture(pointerId);
  }

  readonly cancel = (): void => this.finish?.('cancel');
}

/** A drag that still runs when the component goes is cancelled. */
export function usePointerDrag(): PointerDrag {
  const [drag] = useState(() => new PointerDrag());
  useEffect(() => drag.cancel, [drag]);
  return drag;
}
