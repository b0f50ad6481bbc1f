/*
 * Gives a notification panel its paged list together with the actions that mark entries as read.
 * Both actions change the loaded items through changeItems and tell the server through
 * markNotificationsRead, but in opposite order.
 */
import { useEffect, useState } from 'react';
import { errorMessage } from '@/common/errors';
import { usePagedList } from '../usePagedList';
import {
  fetchNotifications,
  type MarketNotification,
  markNotificationsRead,
  refreshUnreadNotifications,
} from './notifications';

export function useNotificationList() {
  const { changeItems, reload, ...list } = usePagedList(fetchNotifications);
  /** Why they couldn't be marked. */
  const [failure, setFailure] = useState('');
  // The void keeps the promise from React, which expects an effect to return a cleanup function or
  // nothing.
  useEffect(() => void refreshUnreadNotifications(), []);
  const showAsRead = (id?: MarketNotification['id']) =>
    changeItems({ read_at: new Date().toISOString() }, id);
  return {
    ...list,
    isLoading: list.isLoading || list.isLoadingMore,
    error: failure || list.error,
    // The failure hides list.error, so it is cleared before loading again.
    retry() {
      setFailure('');
      reload();
    },
    // Shows the item as read before the server answers, and a failure is ignored. readAll waits
    // for success instead, because it reports its failure.
    read(item: MarketNotification) {
      showAsRead(item.id);
      markNotificationsRead({ ids: [item.id] }).catch(() => {});
    },
    readAll: () =>
      markNotificationsRead({ all: true }).then(
        () => {
          showAsRead();
          setFailure('');
        },
        error => setFailure(errorMessage(error, '操作失败')),
      ),
  };
}
