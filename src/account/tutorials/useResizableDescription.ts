import { type PointerEvent, useEffect, useRef, useState } from 'react';

const minHeight = 72;
/** The rest of the parent stays for what is described. */
const largestShare = 0.6;

/** The next description opens as the user left the last one. */
let storedHeight = minHeight;

const overflowOf = ({ scrollHeight, clientHeight, scrollTop }: HTMLElement) => ({
  overflows: scrollHeight - clientHeight > 1,
  moreBelow: scrollHeight - clientHeight - scrollTop > 1,
});

/** A text pane at the foot of its parent, which grows upwards by its grip. */
export function useResizableDescription() {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const [height, setHeight] = useState(storedHeight);
  const [{ overflows, moreBelow }, setOverflow] = useState({ overflows: false, moreBelow: false });
  const drag = useRef<{ y: number; height: number; largest: number }>(undefined);

  useEffect(() => {
    if (!element) return;
    const observer = new ResizeObserver(() => setOverflow(overflowOf(element)));
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);

  const expanded = height > minHeight;
  const largestHeight = () =>
    Math.max(minHeight, Math.round((element?.parentElement?.clientHeight ?? 0) * largestShare));
  function resize(next: number) {
    storedHeight = next;
    setHeight(next);
  }
  const toggle = () => resize(expanded ? minHeight : largestHeight());

  return {
    height,
    expanded,
    canToggle: expanded || overflows,
    moreBelow,
    toggle,
    descriptionProps: { ref: setElement, onScroll: () => element && setOverflow(overflowOf(element)) },
    gripProps: {
      onPointerDown({ clientY, currentTarget, pointerId }: PointerEvent) {
        drag.current = { y: clientY, height, largest: largestHeight() };
        currentTarget.setPointerCapture(pointerId);
      },
      onPointerMove({ clientY }: PointerEvent) {
        const start = drag.current;
        if (start)
          resize(Math.max(minHeight, Math.min(Math.round(start.height + start.y - clientY), start.largest)));
      },
      onLostPointerCapture() {
        drag.current = undefined;
      },
      onDoubleClick: toggle,
    },
  };
}
