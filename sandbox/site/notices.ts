/*
 * Puts site-wide announcements and single users' notifications at the front of their lists in the
 * site's state, so both read newest first. The two functions supply the id and the time
 * themselves; `createSiteState` announces `welcome` in every new state.
 */
import type { SiteState } from './state';

export interface Announcement {
  id: number;
  title: string;
  content: string;
  type: string;
  is_pinned?: boolean;
  is_popup?: boolean;
  created_at: string;
}

export interface Notification {
  id: number;
  userId: number;
  type: string;
  title: string;
  body?: string;
  /** The page of the marketplace to open: "/works/<id>", "/auctions/<id>" or "/hub/<section>". */
  link?: string;
  read_at?: string;
  created_at: string;
}

export function announce(site: SiteState, given: Omit<Announcement, 'id' | 'created_at'>): void {
  // The length sets apart two announcements that are made within one millisecond.
  site.announcements.unshift({
    id: Date.now() + site.announcements.length,
    created_at: new Date().toISOString(),
    ...given,
  });
}

export function notify(site: SiteState, given: Omit<Notification, 'id' | 'created_at'>): void {
  // Invented authors read nothing.
  if (!given.userId) return;
  site.notifications.unshift({
    id: site.notifications.length + 1,
    created_at: new Date().toISOString(),
    ...given,
  });
}

export const welcome = {
  type: 'info',
  is_pinned: true,
  title: '欢迎来到练习环境',
  content:
    '这里的账号、模型和余额都是**练习用**的，不产生费用。\n\n需要手动填写 API Key 的地方，可以用 [[copy:sk-practice]]。',
};
