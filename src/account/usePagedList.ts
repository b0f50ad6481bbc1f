import { useCallback, useEffect, useRef, useState } from 'react';
import { errorMessage } from '@/common/errors';

/** Answers a page, from 1. */
export type LoadPage<Item> = (page: number) => Promise<{ items: Item[]; total: number }>;

interface ListState<Item> {
  items: Item[];
  total: number;
  page: number;
  isLoading: boolean;
  isLoadingMore: boolean;
  /** A page came without anything new, whatever the total says. */
  isExhausted: boolean;
  error: string | null;
}

const emptyList = {
  items: [],
  total: 0,
  page: 1,
  isLoading: false,
  isLoadingMore: false,
  isExhausted: false,
  error: null,
};

/**
 * A list that loads page after page, and anew whenever `load` changes: keep it stable. Without `load` it is empty. An
 * answer that comes after a newer request was sent is dropped.
 */
export function usePagedList<Item extends { id: string | number }>(
  load: LoadPage<Item> | null,
  maxPages = Infinity,
) {
  const [state, setState] = useState<ListState<Item>>({ ...emptyList, isLoading: load !== null });
  const latest = useRef(0);

  const request = useCallback(
    async (page: number) => {
      const turn = ++latest.current;
      if (!load) return setState(emptyList);
      const isFirst = page === 1;
      setState(last => ({ ...last, error: null, isLoading: isFirst, isLoadingMore: !isFirst }));
      const change = await load(page).then(
        ({ items, total = 0 }) =>
          (last: ListState<Item>): ListState<Item> => {
            // What was added meanwhile pushes others onto the next page.
            const known = new Set(isFirst ? [] : last.items.map(({ id }) => id));
            const news = items.filter(({ id }) => !known.has(id));
            return {
              ...emptyList,
              items: isFirst ? news : [...last.items, ...news],
              total,
              page,
              isExhausted: news.length === 0 && total < Infinity,
            };
          },
        error =>
          (last: ListState<Item>): ListState<Item> => ({
            ...(last.items.length > 0 ? last : emptyList),
            isLoading: false,
            isLoadingMore: false,
            error: errorMessage(error, '加载失败'),
          }),
      );
      if (turn === latest.current) setState(change);
    },
    [load],
  );
  useEffect(() => {
    setState(last => ({ ...last, items: [] }));
    void request(1);
    return () => {
      latest.current++;
    };
  }, [request]);

  /** Changes the item with this id, or all. */
  const changeItems = useCallback(
    (change: Partial<Item>, id?: Item['id']) =>
      setState(last => ({
        ...last,
        items: last.items.map(item => (id === undefined || item.id === id ? { ...item, ...change } : item)),
      })),
    [],
  );
  const { items, total, page, isLoading, isLoadingMore, isExhausted } = state;
  const hasMore = items.length < total && page < maxPages && !isExhausted;
  return {
    ...state,
    hasMore,
    loadMore: () => void (hasMore && !isLoading && !isLoadingMore && request(page + 1)),
    reload: () => void request(1),
    changeItems,
  };
}
