import { useCallback, useEffect, useRef, useState } from 'react';
import { errorMessage } from '@/common/errors';
import {
  favoriteStyle,
  listFavoriteStyles,
  listRecentStyles,
  listStyles,
  type PlazaStyleItem,
} from '../../requests/styles';
import { PLAZA_STYLE, trackPlazaListLoad } from '../plazaTelemetry';
import type { StyleChoice } from '../preferences';

interface StyleList {
  items: PlazaStyleItem[];
  cursor: string | null;
  page: number;
  isLoading: boolean;
  hasMore: boolean;
  error: string | null;
}

const newList: StyleList = { items: [], cursor: null, page: 0, isLoading: true, hasMore: true, error: null };
const pageSize = 24;

function request({ scope, categoryId, mediaType, keyword }: StyleChoice, cursor: string | null) {
  if (scope === 'favorites') return listFavoriteStyles();
  if (scope === 'recent') return listRecentStyles();
  return listStyles({ category: categoryId, mediaType, keyword, cursor, limit: pageSize });
}

/** The styles of a choice. Only the answer to the latest request counts. */
export function useStyleList(choice: StyleChoice) {
  const [list, setList] = useState(newList);
  const latest = useRef(0);
  const load = useCallback(
    async (cursor: string | null, page: number) => {
      const turn = ++latest.current;
      setList(last => ({ ...last, isLoading: true, error: null }));
      try {
        const { items, next_cursor: next } = await request(choice, cursor);
        if (turn !== latest.current) return;
        trackPlazaListLoad({ featureKey: PLAZA_STYLE, count: items.length, module: choice.scope, page });
        setList(last => {
          const known = new Set(cursor ? last.items.map(({ id }) => id) : []);
          const news = items.filter(({ id }) => !known.has(id));
          return {
            items: cursor ? [...last.items, ...news] : news,
            cursor: next,
            page,
            isLoading: false,
            hasMore: choice.scope === 'plaza' && Boolean(next),
            error: null,
          };
        });
      } catch (failure) {
        if (turn !== latest.current) return;
        setList(last => ({ ...last, isLoading: false, error: errorMessage(failure, '加载失败') }));
      }
    },
    [choice],
  );
  useEffect(() => {
    setList(newList);
    void load(null, 0);
    return () => {
      latest.current++;
    };
  }, [load]);

  const toggleFavorite = useCallback(async ({ id, favorited }: PlazaStyleItem) => {
    const mark = (isFavorite: boolean) =>
      setList(last => ({
        ...last,
        items: last.items.map(item => (item.id === id ? { ...item, favorited: isFavorite } : item)),
      }));
    mark(!favorited);
    await favoriteStyle(id, !favorited).catch(() => mark(favorited));
  }, []);
  return {
    ...list,
    isLoading: list.isLoading && list.items.length === 0,
    isLoadingMore: list.isLoading && list.items.length > 0,
    loadMore: () =>
      void (list.hasMore && !list.isLoading && load(list.cursor, list.cursor ? list.page + 1 : 0)),
    reload: () => void load(null, 0),
    toggleFavorite,
  };
}
