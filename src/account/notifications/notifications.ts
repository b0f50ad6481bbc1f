/*
 * Loads the user's marketplace notifications page by page, marks them as read and keeps the unread
 * count. The count lives in one account store that refreshUnreadNotifications writes and
 * useUnreadNotifications reads. The hook also keeps the shared poll running while a component uses
 * it, and marking as read asks for the count again.
 */
import { useEffect } from 'react';
import { every } from '@/common/every';
import { together } from '@/common/together';
import { whileUsed } from '@/common/whileUsed';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { onPageVisible } from '@/platform/pageVisibility';
import { createAccountStore } from '../accountStore';

export interface MarketNotification {
  id: string | number;
  type: string;
  title: string;
  body?: string;
  /** A place in the marketplace. */
  link?: string;
  read_at?: string | null;
  created_at: string;
  updated_at?: string;
}

const path = '/api/mkt/my/notifications';
const unread = createAccountStore({ unreadCount: 0 });

export async function fetchNotifications(page: number) {
  const { items, total } = await callMarketplaceApi<{ items?: MarketNotification[] | null; total: number }>(
    'GET',
    `${path}?page=${page}&page_size=20`,
  );
  // A null or missing items becomes an empty list, so callers can always iterate.
  return { items: items ?? [], total };
}

/** A count that can't be had stays as it was. */
export async function refreshUnreadNotifications(): Promise<void> {
  if (!isAccountFeatureEnabled()) return;
  // The writer is taken before the request goes out, not when the answer arrives.
  const write = unread.latestWriter();
  // A rejected call writes nothing, but an answer whose count is missing or not a number writes 0.
  await callMarketplaceApi<{ count: number }>('GET', `${path}/unread-count`).then(
    answer => write({ unreadCount: Number(answer?.count) || 0 }),
    () => {},
  );
}

export async function markNotificationsRead(which: { all: true } | { ids: MarketNotification['id'][] }) {
  await callMarketplaceApi('POST', `${path}/read`, which);
  // Runs after a successful POST and isn't awaited, so callers resume before the count has
  // changed. A failed POST rejects to the caller.
  void refreshUnreadNotifications();
}

const poll = whileUsed(() => {
  void refreshUnreadNotifications();
  // The minute timer skips hidden pages; the visibility listener catches up when the page is shown
  // again.
  return together(
    every(60_000, () => document.hidden || refreshUnreadNotifications()),
    onPageVisible(refreshUnreadNotifications),
  );
});

/** Every bell of the page shares one count and one timer. */
export function useUnreadNotifications(): number {
  useEffect(poll, []);
  return unread.useStore(state => state.unreadCount);
}
