import { createFamilyClient } from '../../familyClient';
import type { SiteQuery } from '../../siteRequests';

/** A word that a promoter owns. */
export interface SecretCode {
  id: number | string;
  code: string;
  status: 'active' | 'inactive';
  /** Unix seconds. */
  last_searched_at: number;
  /** "expired" after 30 days without a search, "admin_takedown", or another reason. */
  takedown_reason?: string;
  takedown_admin_note?: string;
  /** 1 once the owner has acknowledged the takedown. */
  takedown_notified: 0 | 1;
}

export interface RewardContent {
  /** "text", "text_note", "image_note" or "image"; others aren't shown. */
  type: string;
  label?: string;
  text?: string;
  /** A data URL or an address. */
  image?: string;
}

export interface Reward {
  title?: string;
  claimed?: boolean;
  blocks?: RewardContent[] | null;
}

export interface SearchAnswer {
  rewards?: Reward[];
  /** "bound" when the search has made the code's owner the user's inviter. */
  result?: string;
  message?: string;
  inviter?: { display_name?: string };
}

const request = createFamilyClient('SecretCode', {
  language: 'zh-CN',
  expiredText: '未登录或会话已过期,请重新登录',
});

const path = '/api/user/secret_code';

export const secretCodeApi = {
  apply: (code: string) =>
    request<{ result: string; message: string; item?: SecretCode }>('POST', `${path}/apply`, {
      body: { code },
    }),
  search: (code: string) => request<SearchAnswer>('POST', `${path}/search`, { body: { code } }),
  /** Answers the quota credited. */
  redeem: (key: string) => request<number>('POST', '/api/user/topup', { body: { key } }),
  listMine: (query: SiteQuery) => request<{ items: SecretCode[] }>('GET', `${path}/list`, { query }),
  unreadCount: () => request<{ unread?: unknown }>('GET', `${path}/unread_count`),
  dismiss: (id: SecretCode['id']) => request('POST', `${path}/${encodeURIComponent(id)}/dismiss`),
  dismissAll: () => request('POST', `${path}/dismiss_all`),
};
