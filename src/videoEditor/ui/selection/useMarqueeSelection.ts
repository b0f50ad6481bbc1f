import {
  type MouseEvent as ReactMouseEvent,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';

/** In window coordinates. */
export interface PointerPosition {
  x: number;
  y: number;
}

/** Relative to the container's content, so that it can be drawn inside it. */
export interface MarqueeBounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface MarqueeChange<Id> {
  intersectedIds: Id[];
  initialSelectedIds: readonly Id[];
  initialAnchorId: Id | null;
  isAdditive: boolean;
}

interface MarqueeOptions<Id> {
  containerRef: RefObject<HTMLElement | null>;
  /** `startPos` moves with the content when that scrolls under the gesture. */
  resolveIntersections: (box: { startPos: PointerPosition; currentPos: PointerPosition }) => Id[];
  selectedIds: readonly Id[];
  anchorId: Id | null;
  onSelectionChange: (change: MarqueeChange<Id>) => void;
  shouldStartSelection?: (event: ReactMouseEvent) => boolean;
  getIsAdditiveSelection?: (event: ReactMouseEvent) => boolean;
  isEnabled?: boolean;
}

const startDistancePx = 5;

function contentOrigin(container: HTMLElement): PointerPosition {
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
  const [selectionBox, setSelectionBox] = useState<{ bounds: MarqueeBounds } | null>(null);
  const latest = useRef(options);
  latest.current = options;
  const hasJustEnded = useRef(false);
  const endGesture = useRef<() => void>(undefined);
  useEffect(() => () => endGesture.current?.(), []);

  const handleMouseDown = useCallback((event: ReactMouseEvent) => {
    const { containerRef, isEnabled = true, shouldStartSelection, getIsAdditiveSelection } = latest.current;
    const container = containerRef.current;
    if (!container || !isEnabled || event.button !== 0 || shouldStartSelection?.(event) === false) return;
    endGesture.current?.();
    const initial = {
      initialSelectedIds: latest.current.selectedIds,
      initialAnchorId: latest.current.anchorId,
      isAdditive: getIsAdditiveSelection?.(event) ?? (event.ctrlKey || event.metaKey),
    };
    const pressedOrigin = contentOrigin(container);
    const start = { x: event.clientX - pressedOrigin.x, y: event.clientY - pressedOrigin.y };
    const allowTextSelection = forbidTextSelection([document.body, container]);
    let isActive = false;

    const move = ({ clientX, clientY }: MouseEvent) => {
      const origin = contentOrigin(container);
      const startPos = { x: origin.x + start.x, y: origin.y + start.y };
      const [width, height] = [Math.abs(clientX - startPos.x), Math.abs(clientY - startPos.y)];
      isActive ||= Math.max(width, height) > startDistancePx;
      if (!isActive) return;
      const [left, top] = [Math.min(start.x, clientX - origin.x), Math.min(start.y, clientY - origin.y)];
      setSelectionBox({ bounds: { left, top, width, height } });
      const intersectedIds = latest.current.resolveIntersections({
        startPos,
        currentPos: { x: clientX, y: clientY },
      });
      latest.current.onSelectionChange({ ...initial, intersectedIds });
    };
    const end = () => {
      window.removeEventListener('mousemove', move);
      window.removeEventListener('mouseup', end);
      endGesture.current = undefined;
      allowTextSelection();
      setSelectionBox(null);
      hasJustEnded.current = isActive;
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
