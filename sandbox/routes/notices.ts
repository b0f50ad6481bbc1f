/*
 * Answers from the `site` state as it stands at each request, so a notice that is added or a state
 * that is reset shows at the next call. The announcement routes take no account, while the message
 * routes go through `forAccount`, which supplies the user whose messages `messagesOf` picks.
 */
import type { SandboxContext } from '../context';
import { succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';
import type { SiteUser } from '../site/state';

/** Announcements for everybody, and the marketplace's messages for one user. */
export function addNoticeRoutes({ router, site }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);

  router.on('GET /api/announcements/popup', () =>
    succeed({ announcement: site.announcements.find(one => one.is_popup) ?? null }),
  );
  router.on('GET /api/announcements/list', ({ query }) => {
    // Without a `type` in the query each announcement is compared with its own type, so all of
    // them match.
    const matching = site.announcements.filter(({ type }) => type === (query.get('type') ?? type));
    return succeed({ announcements: matching.slice(0, Number(query.get('limit'))) });
  });
  router.on('POST /api/announcements/:id/view', () => succeed());

  // The array is new but its entries are those of `site`, which is why setting `read_at` on one is
  // enough to store it.
  const messagesOf = (user: SiteUser) => site.notifications.filter(({ userId }) => userId === user.id);
  router.on(
    'GET /api/mkt/my/notifications',
    forAccount((user, { query }) => {
      const size = Number(query.get('page_size'));
      // Pages count from 1: page 2 with a size of 20 starts at 20 and ends before 40. `total`
      // counts the messages of every page.
      const first = (Number(query.get('page')) - 1) * size;
      return succeed({ items: messagesOf(user).slice(first, first + size), total: messagesOf(user).length });
    }),
  );
  router.on(
    'GET /api/mkt/my/notifications/unread-count',
    forAccount(user => succeed({ count: messagesOf(user).filter(one => !one.read_at).length })),
  );
  router.on(
    'POST /api/mkt/my/notifications/read',
    forAccount((user, request) => {
      // `all` outweighs `ids`. The ids of other users' messages have no effect, and a message that
      // was read before keeps its first time.
      const { all, ids = [] } = request.json<{ all?: boolean; ids?: number[] }>();
      for (const one of messagesOf(user))
        if (all || ids.includes(one.id)) one.read_at ??= new Date().toISOString();
      return succeed();
    }),
  );
}
