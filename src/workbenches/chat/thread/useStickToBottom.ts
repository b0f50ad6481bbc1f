import { useEffect, useLayoutEffect, useRef } from 'react';

/** The distance from the end, in pixels, within which the list follows new text. */
const near = 80;

/**
 * Keeps the end of a growing list in view until the user scrolls up. A new item, or another list, scrolls to the end
 * again.
 */
export function useStickToBottom(count: number, listId: string | null) {
  const viewport = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const sticks = useRef(true);
  const known = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins at its end
  useLayoutEffect(() => {
    sticks.current = true;
    if (viewport.current) viewport.current.scrollTop = viewport.current.scrollHeight;
  }, [listId]);
  useLayoutEffect(() => {
    if (count > known.current) sticks.current = true;
    known.current = count;
  }, [count]);

  useEffect(() => {
    const [view, list] = [viewport.current, content.current];
    if (!view || !list) return;
    let lastTop = view.scrollTop;
    const follow = () => {
      if (sticks.current) view.scrollTop = view.scrollHeight;
    };
    function onScroll() {
      if (!view) return;
      const { scrollTop, scrollHeight, clientHeight } = view;
      const distance = scrollHeight - scrollTop - clientHeight;
      // A shrinking list also moves the view up, but to its new end.
      if (scrollTop < lastTop - 1 && distance > 1) sticks.current = false;
      else if (distance <= near) sticks.current = true;
      lastTop = scrollTop;
    }
    const sizes = new ResizeObserver(follow);
    sizes.observe(view);
    sizes.observe(list);
    view.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      sizes.disconnect();
      view.removeEventListener('scroll', onScroll);
    };
  }, []);
  return { viewport, content };
}
