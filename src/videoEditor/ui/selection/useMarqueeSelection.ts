/*
 * Turns a mouse drag over a scrollable container into a box to draw and a series of selection
 * changes. A press records the starting state and puts listeners on the window; each move past the
 * threshold updates the box and reports what it meets; the release undoes all of it. The start is
 * kept relative to the content and the pointer relative to the window, so the two are converted at
 * each move.
 */
import {
  type MouseEvent as ReactMouseEvent,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { addPoints, boundingRect, type Point, type Rect, subtractPoints } from '../../geometry/points';

export interface MarqueeChange<Id> {
  intersectedIds: Id[];
  initialSelectedIds: readonly Id[];
  initialAnchorId: Id | null;
  isAdditive: boolean;
}

interface MarqueeOptions<Id> {
  containerRef: RefObject<HTMLElement | null>;
  /** In window coordinates. `startPos` moves with the content when that scrolls under the gesture. */
  resolveIntersections: (box: { startPos: Point; currentPos: Point }) => Id[];
  selectedIds: readonly Id[];
  anchorId: Id | null;
  onSelectionChange: (change: MarqueeChange<Id>) => void;
  shouldStartSelection?: (event: ReactMouseEvent) => boolean;
  getIsAdditiveSelection?: (event: ReactMouseEvent) => boolean;
  isEnabled?: boolean;
}

const startDistancePx = 5;

/**
 * Where the content's top left corner lies in the window: scrolling down by 30 moves it up by 30.
 */
function contentOrigin(container: HTMLElement): Point {
  const { left, top } = container.getBoundingClientRect();
  return { x: left - container.scrollLeft, y: top - container.scrollTop };
}

/** Answers how to allow it again. */
function forbidTextSelection(elements: HTMLElement[]): () => void {
  const before = elements.map(({ style }) => ({ style, userSelect: style.userSelect }));
  for (const { style } of before) style.userSelect = 'none';
  return () => {
    for (const { style, userSelect } of before) style.userSelect = userSelect;
  };
}

/** A rubber band that is dragged over a container. */
export function useMarqueeSelection<Id>(options: MarqueeOptions<Id>) {
  /** Relative to the container's content, so that it can be drawn inside it. */
  const [selectionBox, setSelectionBox] = useState<{ bounds: Rect } | null>(null);
  const latest = useRef(options);
  // The callbacks below keep their identity for the component's life, so they read the options
  // here to get those of the latest render, even in the middle of a drag.
  latest.current = options;
  const hasJustEnded = useRef(false);
  const endGesture = useRef<() => void>(undefined);
  // Unmounting during a drag must take the window listeners away and allow text selection again.
  useEffect(() => () => endGesture.current?.(), []);

  const handleMouseDown = useCallback((event: ReactMouseEvent) => {
    const { containerRef, isEnabled = true, shouldStartSelection, getIsAdditiveSelection } = latest.current;
    const container = containerRef.current;
    if (!container || !isEnabled || event.button !== 0 || shouldStartSelection?.(event) === false) return;
    endGesture.current?.();
    // Taken once per gesture: an additive band is joined to what was selected before it, so an
    // item is let go again when the band shrinks away from it.
    const initial = {
      initialSelectedIds: latest.current.selectedIds,
      initialAnchorId: latest.current.anchorId,
      isAdditive: getIsAdditiveSelection?.(event) ?? (event.ctrlKey || event.metaKey),
    };
    const pressedOrigin = contentOrigin(container);
    const start = subtractPoints({ x: event.clientX, y: event.clientY }, pressedOrigin);
    const allowTextSelection = forbidTextSelection([document.body, container]);
    let isActive = false;

    const move = ({ clientX, clientY }: MouseEvent) => {
      const origin = contentOrigin(container);
      const currentPos = { x: clientX, y: clientY };
      // Pressed at (10, 10) in an unscrolled container at the window's corner, then scrolled down
      // by 50 with the pointer still, the box reaches from y 10 to 60 in the content. `startPos`
      // is then (10, -40) in the window.
      const bounds = boundingRect([start, subtractPoints(currentPos, origin)]);
      // More than 5 px in either direction starts the band. It stays active from then on, even if
      // the pointer comes back to its start.
      isActive ||= Math.max(bounds.width, bounds.height) > startDistancePx;
      if (!isActive) return;
      setSelectionBox({ bounds });
      const startPos = addPoints(origin, start);
      const intersectedIds = latest.current.resolveIntersections({ startPos, currentPos });
      latest.current.onSelectionChange({ ...initial, intersectedIds });
    };
    const end = () => {
      window.removeEventListener('mousemove', move);
      window.removeEventListener('mouseup', end);
      endGesture.current = undefined;
      allowTextSelection();
      setSelectionBox(null);
      hasJustEnded.current = isActive;
      // The browser sends the click right after `mouseup`, so the flag has to outlive this
      // handler, but not the next frame, or it would swallow a later click.
      requestAnimationFrame(() => {
        hasJustEnded.current = false;
      });
    };
    window.addEventListener('mousemove', move);
    window.addEventListener('mouseup', end);
    endGesture.current = end;
  }, []);

  /** The click that follows a band's release isn't one. */
  const shouldIgnoreClick = useCallback(() => hasJustEnded.current, []);
  return { selectionBox, handleMouseDown, isSelecting: selectionBox !== null, shouldIgnoreClick };
}
