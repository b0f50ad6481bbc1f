import { type RefCallback, useCallback, useState } from 'react';

const nothing = { width: 0, height: 0 };

/** The layout size of the element that gets the ref. It is nothing while there is none. */
export function useElementSize(): [ref: RefCallback<HTMLElement>, size: typeof nothing] {
  const [size, setSize] = useState(nothing);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const measure = () => setSize({ width: element.offsetWidth, height: element.offsetHeight });
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    measure();
    return () => {
      observer.disconnect();
      setSize(nothing);
    };
  }, []);
  return [ref, size];
}
