import { useEffect, useEffectEvent, useState } from 'react';

const marginPx = 400;

/**
 * Asks for more while the end of a list is near, and again after each page for as long as it is: a wide window isn't
 * filled by one. Answers what to attach to the element at the end.
 */
export function useInfiniteScrollSentinel(enabled: boolean, onLoadMore: () => void) {
  const [sentinel, attach] = useState<HTMLElement | null>(null);
  const [isNear, setNear] = useState(false);
  const loadMore = useEffectEvent(() => {
    // The observer tells of the last frame: since then a page may have pushed the end away.
    const root = sentinel?.closest('[data-scroll-root]');
    if (!sentinel || !root) return;
    const distance = sentinel.getBoundingClientRect().top - root.getBoundingClientRect().bottom;
    if (distance <= marginPx) onLoadMore();
  });
  useEffect(() => {
    if (!sentinel) return;
    const root = sentinel.closest('[data-scroll-root]');
    const observer = new IntersectionObserver(entries => setNear(Boolean(entries.at(-1)?.isIntersecting)), {
      root,
      rootMargin: `${marginPx}px 0px`,
    });
    observer.observe(sentinel);
    return () => {
      observer.disconnect();
      setNear(false);
    };
  }, [sentinel]);
  useEffect(() => {
    if (isNear && enabled) loadMore();
  }, [isNear, enabled]);
  return attach;
}
