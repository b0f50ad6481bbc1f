import { useCallback, useState } from 'react';
import type { Size } from '@/canvas/model/records';

const nothing: Size = { width: 0, height: 0 };

/** The size of an element as it is laid out, and the ref for it. */
export function useBoxSize(): [Size, (element: HTMLElement | null) => (() => void) | undefined] {
  const [size, setSize] = useState(nothing);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return undefined;
    const observer = new ResizeObserver(() =>
      setSize({ width: element.offsetWidth, height: element.offsetHeight }),
    );
    observer.observe(element);
    return () => {
      observer.disconnect();
      setSize(nothing);
    };
  }, []);
  return [size, ref];
}
