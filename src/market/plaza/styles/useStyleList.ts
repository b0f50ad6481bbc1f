import { useCallback, useMemo } from 'react';
import { usePagedList } from '@/account/usePagedList';
import {
  favoriteStyle,
  listFavoriteStyles,
  listRecentStyles,
  listStyles,
  type PlazaStyleItem,
} from '../../requests/styles';
import { PLAZA_STYLE, trackPlazaListLoad } from '../plazaTelemetry';
import type { StyleChoice } from '../preferences';

const pageSize = 24;

function request({ scope, categoryId, mediaType, keyword }: StyleChoice, cursor: string | null) {
  if (scope === 'favorites') return listFavoriteStyles();
  if (scope === 'recent') return listRecentStyles();
  return listStyles({ category: categoryId, mediaType, keyword, cursor, limit: pageSize });
}

/** The styles of a choice. */
export function useStyleList(choice: StyleChoice) {
  const load = useMemo(() => {
    const { scope } = choice;
    let cursor: string | null = null;
    return async (page: number) => {
      const { items, next_cursor: next } = await request(choice, page === 1 ? null : cursor);
      cursor = next;
      trackPlazaListLoad({ featureKey: PLAZA_STYLE, count: items.length, module: scope, page: page - 1 });
      // Nobody tells how many there are, only whether more follow.
      return { items, total: scope === 'plaza' && next ? Infinity : 0 };
    };
  }, [choice]);
  const { changeItems, ...list } = usePagedList<PlazaStyleItem>(load);

  const toggleFavorite = useCallback(
    async ({ id, favorited }: PlazaStyleItem) => {
      changeItems({ favorited: !favorited }, id);
      await favoriteStyle(id, !favorited).catch(() => changeItems({ favorited }, id));
    },
    [changeItems],
  );
  return { ...list, toggleFavorite };
}
