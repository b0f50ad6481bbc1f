import { useEffect, useEffectEvent, useState } from 'react';
import { errorMessage } from '@/common/errors';
import {
  fetchNotifications,
  type MarketNotification,
  markNotificationsRead,
  refreshUnreadNotifications,
} from './notifications';

export function useNotificationList() {
  const [list, setList] = useState({ items: [] as MarketNotification[], total: 0, page: 0 });
  const [isLoading, setLoading] = useState(true);
  const [error, setError] = useState('');

  async function load(page: number) {
    setLoading(true);
    setError('');
    try {
      const { items, total } = await fetchNotifications(page);
      setList(last => {
        const kept = page === 1 ? [] : last.items;
        // A notification that came in between pushes the last of a page onto the next.
        const added = (items ?? []).filter(item => !kept.some(({ id }) => id === item.id));
        return { items: [...kept, ...added], total: added.length > 0 ? total : kept.length, page };
      });
    } catch (failure) {
      setError(errorMessage(failure, '加载失败'));
    }
    setLoading(false);
  }
  const begin = useEffectEvent(() => Promise.all([load(1), refreshUnreadNotifications()]));
  useEffect(() => void begin(), []);

  function showAsRead(only?: MarketNotification) {
    const read_at = new Date().toISOString();
    const mark = (item: MarketNotification) => (!only || item.id === only.id ? { ...item, read_at } : item);
    setList(last => ({ ...last, items: last.items.map(mark) }));
  }

  return {
    items: list.items,
    hasMore: list.items.length < list.total,
    isLoading,
    error,
    retry: () => load(1),
    loadMore: () => load(list.page + 1),
    read(item: MarketNotification) {
      showAsRead(item);
      markNotificationsRead({ ids: [item.id] }).catch(() => {});
    },
    readAll: () =>
      markNotificationsRead({ all: true }).then(
        () => {
          showAsRead();
          if (list.items.length > 0) setError('');
        },
        failure => setError(errorMessage(failure, '操作失败')),
      ),
  };
}
