import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { shiftInto } from '@/canvas/view/flow/viewport/viewMath';
import { together } from '@/common/together';
import { clearRoom, onCoversMoved } from '@/kit/covers/covers';

const margin = 8;

/** Moves out from under what lies over the canvas: a panel's price and its button must be seen. */
export function ClearBox({ children }: { children: ReactNode }) {
  const seatRef = useRef<HTMLDivElement>(null);
  const boxRef = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    let frame = 0;
    function place() {
      if (!seatRef.current || !boxRef.current) return;
      const { left, right, top, bottom } = seatRef.current.getBoundingClientRect();
      const room = clearRoom('card');
      const x = shiftInto(left, right, room.left + margin, room.right - margin);
      const y = shiftInto(top, bottom, room.top + margin, room.bottom - margin);
      boxRef.current.style.translate = `${x}px ${y}px`;
    }
    place();
    // The seat follows the view a moment later.
    function placeSoon() {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(place);
    }
    return together(canvasViewport.subscribe(placeSoon), onCoversMoved(placeSoon), () =>
      cancelAnimationFrame(frame),
    );
  });
  return (
    <div ref={seatRef}>
      <div ref={boxRef}>{children}</div>
    </div>
  );
}
