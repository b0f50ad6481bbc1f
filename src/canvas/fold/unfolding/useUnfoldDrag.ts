import { type PointerEvent, useRef } from 'react';
import { offsetBetween, shifted } from '@/canvas/model/geometry';
import type { Point } from '@/canvas/model/records';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { unfoldPreviewStore } from './unfold';

const slack = 4;

interface Drag {
  pointerId: number;
  /** In the window, and on the canvas, which may be panned meanwhile. */
  start: Point;
  grip: Point;
  startOffset: Point;
  hasMoved: boolean;
}

/** Moves the previewed cards with the pointer. Letting go counts only on a free place. */
export function useUnfoldDrag(isFreeAt: (offset: Point) => boolean, onCommit: (offset: Point) => void) {
  const current = useRef<Drag>(undefined);
  const dragOf = ({ pointerId }: PointerEvent) =>
    current.current?.pointerId === pointerId ? current.current : undefined;

  function drop(event: PointerEvent): Drag | undefined {
    const drag = dragOf(event);
    if (drag) current.current = undefined;
    return drag;
  }

  return {
    onPointerDown(event: PointerEvent) {
      const { preview } = unfoldPreviewStore.getState();
      if (event.button !== 0 || !preview) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      current.current = {
        pointerId: event.pointerId,
        start: { x: event.clientX, y: event.clientY },
        grip: canvasViewport.screenToFlow(event),
        startOffset: preview.offset,
        hasMoved: false,
      };
    },
    onPointerMove(event: PointerEvent) {
      const drag = dragOf(event);
      const { preview } = unfoldPreviewStore.getState();
      if (!drag || !preview) return;
      drag.hasMoved ||= Math.hypot(event.clientX - drag.start.x, event.clientY - drag.start.y) >= slack;
      if (!drag.hasMoved) return;
      const offset = shifted(drag.startOffset, offsetBetween(drag.grip, canvasViewport.screenToFlow(event)));
      unfoldPreviewStore.setState({ preview: { ...preview, offset } });
    },
    onPointerUp(event: PointerEvent) {
      const { preview } = unfoldPreviewStore.getState();
      if (drop(event)?.hasMoved && preview && isFreeAt(preview.offset)) onCommit(preview.offset);
    },
    onPointerCancel: drop,
  };
}
