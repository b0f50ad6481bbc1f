import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { useOverlayContext } from './overlayContext';
import { type Placement, placeTooltip } from './place';
import type { TooltipPhase, TooltipTimer } from './tooltipTimer';
import './tooltip.css';

interface TooltipBubbleProps {
  id: string;
  anchor: Element;
  placement: Placement;
  gap: number;
  zIndex: number;
  interactive: boolean;
  timer: TooltipTimer;
  phase: TooltipPhase;
  children: ReactNode;
}

/** The tooltip itself, on the page only while it can be seen. */
export function TooltipBubble({
  id,
  anchor,
  placement,
  gap,
  zIndex,
  interactive,
  timer,
  phase,
  children,
}: TooltipBubbleProps) {
  const ref = useRef<HTMLDivElement>(null);
  const { minLayer, popovers } = useOverlayContext();

  // After every render, since the content may have another size.
  useLayoutEffect(() => {
    const place = () => {
      const bubble = ref.current;
      if (!bubble) return;
      const { left, top } = placeTooltip(
        anchor.getBoundingClientRect(),
        { width: bubble.offsetWidth, height: bubble.offsetHeight },
        { placement, gap, window: { width: innerWidth, height: innerHeight } },
      );
      bubble.style.left = `${left}px`;
      bubble.style.top = `${top}px`;
    };
    place();
    window.addEventListener('resize', place);
    document.addEventListener('scroll', place, true);
    return () => {
      window.removeEventListener('resize', place);
      document.removeEventListener('scroll', place, true);
    };
  });

  useEffect(() => {
    // A trigger that is disabled or moves away under the pointer never reports that the pointer left.
    const catchMissedLeave = ({ target }: PointerEvent) => {
      const isInside = (element: Element | null) => target instanceof Node && element?.contains(target);
      if (isInside(anchor) || (interactive && isInside(ref.current))) return;
      if (!anchor.contains(document.activeElement)) timer.leave(interactive);
    };
    const hideOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape') timer.hide();
    };
    document.addEventListener('pointermove', catchMissedLeave, true);
    document.addEventListener('keydown', hideOnEscape, true);
    return () => {
      document.removeEventListener('pointermove', catchMissedLeave, true);
      document.removeEventListener('keydown', hideOnEscape, true);
    };
  }, [anchor, interactive, timer]);

  return (
    <div
      ref={ref}
      id={id}
      role="tooltip"
      className={`cx-tooltip ${phase === 'exiting' ? 'exiting' : ''} ${interactive ? 'interactive' : ''}`}
      style={{ zIndex: Math.max(zIndex, minLayer) }}
      data-popovers={popovers || undefined}
      onPointerEnter={interactive ? () => timer.show(0) : undefined}
      onPointerLeave={interactive ? () => timer.leave(true) : undefined}
    >
      {children}
    </div>
  );
}
