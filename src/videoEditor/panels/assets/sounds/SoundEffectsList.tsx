import { useEffect, useLayoutEffect } from 'react';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import { ScrollArea, useLoadMoreOnScroll } from '../../../ui/ScrollArea';
import shared from '../assets.module.css';
import { SoundRows } from './SoundRows';
import { type SoundList, useSoundsStore } from './soundsStore';

/** How long a list waits before it asks for its first page: typing goes on, and tabs are passed through. */
const firstPageDelays = { top: 100, search: 300 };

function statusOf({ query, sounds, currentPage, isLoading, notice }: SoundList): string | undefined {
  if (notice) return notice;
  if (currentPage === 0) return query ? '正在搜索…' : '正在加载音效…';
  if (isLoading) return '正在加载更多音效…';
  if (sounds.length === 0) return query ? '未找到音效' : '暂无可用音效';
  return undefined;
}

/** The studio's sounds: its top ones, or those that the search finds. */
export function SoundEffectsList({ bridge }: { bridge?: WorkbenchBridge }) {
  const { top, search, loadNextPage, setScrollPosition } = useSoundsStore();
  const [name, list] = search.query ? (['search', search] as const) : (['top', top] as const);
  const { query, sounds, currentPage } = list;
  const { scrollAreaRef, handleScroll } = useLoadMoreOnScroll({
    onLoadMore: () => loadNextPage(name, bridge),
    hasMore: list.hasNextPage && currentPage > 0,
    isLoading: list.isLoading,
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the query starts the wait anew
  useEffect(() => {
    const area = scrollAreaRef.current;
    // A list that doesn't fill its panel can't be scrolled to ask for more.
    if (currentPage > 0 && area && area.scrollHeight > area.clientHeight) return;
    const timer = setTimeout(() => loadNextPage(name, bridge), currentPage === 0 ? firstPageDelays[name] : 0);
    return () => clearTimeout(timer);
  }, [name, query, currentPage, bridge, loadNextPage, scrollAreaRef]);

  useLayoutEffect(() => {
    scrollAreaRef.current?.scrollTo({ top: useSoundsStore.getState()[name].scrollPosition });
  }, [name, scrollAreaRef]);

  const status = statusOf(list);
  return (
    <ScrollArea
      ref={scrollAreaRef}
      className={shared.tabBody}
      onScroll={event => {
        setScrollPosition(name, event.currentTarget.scrollTop);
        handleScroll(event);
      }}
    >
      <SoundRows sounds={sounds} />
      {status && <p className={shared.notice}>{status}</p>}
    </ScrollArea>
  );
}
