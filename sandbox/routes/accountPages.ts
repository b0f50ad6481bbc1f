import type { SandboxContext } from '../context';
import { forUser, succeed } from '../site/access';

const noItems = { items: [], total: 0 };

/** Paths that the studio's account pages read and that nothing has happened on yet, with their empty answers. */
const emptyPages: Record<string, unknown> = {
  '/api/user/secret_code/list': noItems,
  '/api/user/secret_code/unread_count': { unread: 0 },
  '/api/user/invite_rebate/summary': { invitee_count: 0, total_rebate: 0, pending_rebate: 0 },
  '/api/user/invite_rebate/logs': noItems,
  '/api/user/invite_rebate/invitees': noItems,
};

/** The pages behind the studio's allow-listed paths on which nothing has happened yet. */
export function addAccountPageRoutes({ router, site }: SandboxContext): void {
  for (const [path, data] of Object.entries(emptyPages)) {
    router.on(
      `GET ${path}`,
      forUser(site, () => succeed(data)),
    );
  }
}
