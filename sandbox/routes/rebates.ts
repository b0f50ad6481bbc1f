/*
 * Shows an account its rebates and turns the pending ones into quota. The listing and both claim
 * routes pick their legs through one function, which first marks overdue legs as expired.
 * Everything happens in place on the shared site object: a claim changes the legs' status and the
 * user's quota.
 */
import type { SandboxContext } from '../context';
import { json } from '../router';
import { succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';
import type { Rebate } from '../site/rewards';
import type { SiteUser } from '../site/state';

const sumOf = (legs: Rebate[]) => legs.reduce((sum, leg) => sum + leg.amount, 0);

/** Lists the rebates that shared templates have earned, and lets users claim them. The sandbox's page makes them. */
export function addRebateRoutes({ router, site }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);

  function legsOf(user: SiteUser, status?: Rebate['status']): Rebate[] {
    // The sweep covers the legs of every user and writes to the stored records. It has to come
    // before the filter, or an overdue leg would still match 'pending_claim' and could be claimed.
    for (const leg of site.rebates) {
      if (leg.status === 'pending_claim' && Date.parse(leg.expires_at) < Date.now()) leg.status = 'expired';
    }
    return site.rebates.filter(leg => leg.userId === user.id && (!status || leg.status === status));
  }

  function claim(user: SiteUser, legs: Rebate[]) {
    if (legs.length === 0)
      return json({ success: false, code: 'NOT_CLAIMABLE', error: '返佣已领取或已过期' });
    // The legs were picked beforehand, so changing their status doesn't take them out of the sums
    // below. Pending legs of 30 and 20 add 50 to the quota, and a second claim finds none.
    for (const leg of legs) leg.status = 'claimed';
    user.quota += sumOf(legs);
    return succeed({ claimed: sumOf(legs) });
  }

  router.on(
    'GET /api/mkt/my/rebates',
    forAccount(user =>
      succeed({
        claimable_total: sumOf(legsOf(user, 'pending_claim')),
        claimed_total: sumOf(legsOf(user, 'claimed')),
        frozen_total: 0,
        earliest_expires_at: legsOf(user, 'pending_claim')[0]?.expires_at,
        legs: legsOf(user)
          .map(({ userId: _, ...leg }) => leg)
          .reverse(),
      }),
    ),
  );
  router.on(
    'POST /api/mkt/my/rebates/claim-all',
    forAccount(user => claim(user, legsOf(user, 'pending_claim'))),
  );
  router.on(
    'POST /api/mkt/my/rebates/:id/claim',
    forAccount((user, { params }) =>
      claim(
        user,
        legsOf(user, 'pending_claim').filter(leg => leg.id === params.id),
      ),
    ),
  );
}
