import { type ComponentProps, type UIEvent, useRef } from 'react';

/** Scrolls both ways; its bars are thin like all of the kit's. */
export function ScrollArea({ style, ...props }: ComponentProps<'div'>) {
  return <div {...props} style={{ minHeight: 0, overflow: 'auto', ...style }} />;
}

interface LoadMoreOptions {
  onLoadMore: () => void;
  hasMore: boolean;
  isLoading: boolean;
  /** How near to the end, in px. */
  threshold?: number;
  enabled?: boolean;
}

export function useLoadMoreOnScroll({
  onLoadMore,
  hasMore,
  isLoading,
  threshold = 200,
  enabled = true,
}: LoadMoreOptions) {
  const scrollAreaRef = useRef<HTMLDivElement>(null);
  function handleScroll({ currentTarget }: UIEvent<HTMLElement>) {
    const { scrollTop, clientHeight, scrollHeight } = currentTarget;
    if (enabled && hasMore && !isLoading && scrollTop + clientHeight >= scrollHeight - threshold)
      onLoadMore();
  }
  return { scrollAreaRef, handleScroll };
}
