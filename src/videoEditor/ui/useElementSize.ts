/*
 * Keeps an element's inner size, without borders and scrollbars, in state. Measuring in a layout
 * effect replaces the initial 0 by 0 before the first paint, provided the element is mounted by
 * then.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';
import type { Size } from '../geometry/points';

export function useElementSize(ref: RefObject<HTMLElement | null>): Size {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => setSize({ width: element.clientWidth, height: element.clientHeight });
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => observer.disconnect();
  }, [ref]);
  return size;
}
