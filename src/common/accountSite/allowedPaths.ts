/** The families of account-site paths that pages may call with the account's system token. */
const families = {
  billing: {
    GET: ['/api/user/topup/self', '/api/log/self', '/api/log/self/stat', '/api/data/self'],
  },
  realPerson: {
    GET: ['/api/user/real_person/*', '/api/user/real_person/*/*'],
    POST: ['/api/user/real_person/*', '/api/user/real_person/*/*'],
  },
  secretCode: {
    GET: ['/api/user/secret_code/list', '/api/user/secret_code/unread_count'],
    POST: [
      '/api/user/secret_code/apply',
      '/api/user/secret_code/search',
      '/api/user/topup',
      '/api/user/secret_code/*/dismiss',
      '/api/user/secret_code/dismiss_all',
    ],
  },
  distribution: {
    GET: [
      '/api/user/invite_rebate/summary',
      '/api/user/invite_rebate/logs',
      '/api/user/invite_rebate/invitees',
      '/api/user/aff',
      '/api/user/promoter/summary',
      '/api/user/promoter/list',
      '/api/user/promoter/invitees',
      '/api/user/promoter/unbound_codes',
      '/api/user/promoter/*/materials',
    ],
    POST: [
      '/api/user/invite_rebate/agent/global_ratio',
      '/api/user/invite_rebate/agent/direct_ratio',
      '/api/user/invite_rebate/agent/relation_ratio',
      '/api/user/invite_rebate/invitee/remark',
      '/api/user/invite_rebate/agent/notice_read',
      '/api/user/promoter',
      '/api/user/promoter/*/links',
      '/api/user/promoter/*/codes',
    ],
    PUT: ['/api/user/promoter/*', '/api/user/promoter/links/*', '/api/user/promoter/codes/*'],
  },
  tradeWallet: {
    GET: [
      '/api/user/trade/wallet',
      '/api/user/trade/withdrawals',
      '/api/user/trade/withdrawals/*/allocations',
      '/api/user/trade/allocations',
    ],
  },
  checkin: {
    GET: ['/api/user/checkin'],
    POST: ['/api/user/checkin'],
  },
} satisfies Record<string, Partial<Record<'GET' | 'POST' | 'PUT', string[]>>>;

export type ProxyFamily = keyof typeof families;

/** "*" stands for one segment, an id. */
const fits = (pattern: string, path: string) =>
  new RegExp(`^${pattern.replaceAll('*', '[\\w-]+')}$`).test(path);

/**
 * Whether a path, with its query, belongs to a family. Only the plain spelling does: an address that reads as another
 * path once it is parsed (dots, encoded or doubled slashes, backslashes, another host) is refused.
 */
export function isAllowedPath(family: ProxyFamily, method: string, fullPath: unknown): fullPath is string {
  if (typeof fullPath !== 'string') return false;
  const path = fullPath.split('?', 1)[0] ?? '';
  const patterns: string[] = (families[family] as Record<string, string[]>)[method] ?? [];
  return patterns.some(pattern => fits(pattern, path));
}
