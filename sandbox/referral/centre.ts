import type { SandboxContext } from '../context';
import type { SandboxRequest } from '../router';
import { forUser, pageOf, refuse, succeed } from '../site/access';
import type { SiteState, SiteUser } from '../site/state';
import {
  agentMostRatio,
  agentRatioOf,
  directRatioOf,
  effectiveInvites,
  effectiveTopup,
  invitesOf,
  isAgent,
  isEffective,
  keptRatioOf,
  tierOf,
  tiers,
  topupOf,
  updateRebates,
} from './rebates';
import type { InviteRebate } from './state';

const lastDays = 5 * 86_400;
const sumOf = (rebates: readonly InviteRebate[]) =>
  rebates.reduce((sum, { rebate_quota }) => sum + rebate_quota, 0);

function fundsOf(rebates: readonly InviteRebate[]) {
  const now = Date.now() / 1000;
  const locked = rebates.filter(({ status }) => status === 'locked');
  const expiring = locked.filter(({ deadline }) => deadline - now <= lastDays);
  const settled = sumOf(rebates.filter(({ status }) => status === 'settled' || status === 'unlocked'));
  return {
    settled_quota: settled,
    locked_quota: sumOf(locked),
    locked_count: locked.length,
    expiring_count: expiring.length,
    expiring_quota: sumOf(expiring),
    forfeited_quota: sumOf(rebates.filter(({ status }) => status === 'forfeited')),
    total_rebate_quota: settled,
    aff_quota: settled,
  };
}

function summaryOf(site: SiteState, { id }: SiteUser, origin: string) {
  const rebates = updateRebates(site, id);
  const tier = tierOf(site, id);
  const effective = effectiveInvites(site, id);
  const next = tiers[tier + 1];
  const agent = isAgent(site, id);
  return {
    enabled: true,
    l2_scheme_enabled: true,
    is_agent: agent,
    promoter_enabled: true,
    agent_banner: agent && !site.referral.hasReadAgentNotice ? '你是练习环境的代理，可以分配关联收益。' : '',
    qr_posters: [
      {
        url: `${origin}/api/invite_rebate/qr_background?index=0`,
        size_pct: 22.5,
        x_pct: 38.75,
        y_pct: 60,
        white_backing: true,
      },
    ],
    funds: fundsOf(rebates),
    tier_invite_count: effective,
    effective_aff_count: effective,
    tiers,
    current_tier: tiers[tier],
    next_tier: next,
    invites_to_next_tier: next && next.min_invites - effective,
    current_l1_ratio: directRatioOf(site, id),
    agent_l1_effective_ratio: agent ? directRatioOf(site, id) : undefined,
    agent_l2_effective_ratio: agentRatioOf(site),
    agent_l2_base_ratio: agentMostRatio,
    min_topup_for_effective: effectiveTopup,
    // The account's menu reads these three.
    invitee_count: invitesOf(site, id).length,
    total_rebate: fundsOf(rebates).total_rebate_quota,
    pending_rebate: fundsOf(rebates).locked_quota,
  };
}

const background = `<svg xmlns="http://www.w3.org/2000/svg" width="750" height="1000">
  <defs><linearGradient id="sky" x1="0" y1="0" x2="0" y2="1">
    <stop offset="0" stop-color="#1d2b64"/><stop offset="1" stop-color="#f8cdda"/>
  </linearGradient></defs>
  <rect width="750" height="1000" fill="url(#sky)"/><circle cx="560" cy="200" r="70" fill="#fff" fill-opacity="0.8"/>
  <path d="M0 560 180 380 330 520 500 340 750 560V1000H0Z" fill="#141e3c" fill-opacity="0.7"/>
  <g fill="#fff" text-anchor="middle" font-family="Noto Sans CJK SC, sans-serif">
    <text x="375" y="300" font-size="56">一起来创作</text><text x="375" y="880" font-size="28">扫码加入练习环境</text>
  </g>
</svg>`;

/** The distribution centre: what the users whom somebody invited have brought in, and how it is shared. */
export function addReferralRoutes({ router, site }: SandboxContext): void {
  const on = (
    route: string,
    handler: (user: SiteUser, request: SandboxRequest) => ReturnType<typeof succeed>,
  ) => {
    const [method, path] = route.split(' ');
    router.on(`${method} /api/user/invite_rebate${path}`, forUser(site, handler));
  };
  const nameOf = (id: number | undefined) => site.users.find(user => user.id === id)?.username;

  on('GET /summary', (user, { origin }) => succeed(summaryOf(site, user, origin)));

  on('GET /logs', ({ id }, { query }) => {
    const fits = (name: string, value: unknown) => !query.get(name) || query.get(name) === String(value);
    const rows = updateRebates(site, id)
      .filter(
        rebate =>
          fits('level', rebate.level) && fits('status', rebate.status) && fits('invitee_id', rebate.invitee),
      )
      .map(({ userId: _, invitee, via, topup_quota, ...rebate }) => ({
        ...rebate,
        invitee_username: nameOf(invitee),
        via_username: nameOf(via),
        topup_amount: topup_quota,
      }));
    return succeed(pageOf(rows.reverse(), query));
  });

  on('GET /invitees', ({ id: owner }, { query }) => {
    const direct = invitesOf(site, owner).map(invite => ({ ...invite, level: 1 }));
    const indirect = isAgent(site, owner)
      ? direct.flatMap(({ id }) => invitesOf(site, id).map(invite => ({ ...invite, level: 2 })))
      : [];
    const own = updateRebates(site, owner);
    const rows = [...direct, ...indirect].map(({ id, inviter, at, level }) => ({
      user_id: id,
      username: nameOf(id),
      remark: site.referral.remarks[`${owner} ${id}`] ?? '',
      level,
      direct_inviter_id: level === 2 ? inviter : undefined,
      relation: level === 2 ? 'indirect' : 'direct',
      applied_ratio:
        level === 2 ? Number((0.1 - keptRatioOf(site, inviter)).toFixed(4)) : directRatioOf(site, owner),
      ratio_overridden: level === 2 && inviter in site.referral.keptRatios,
      child_l1_ratio: keptRatioOf(site, id),
      child_ratio_overridden: id in site.referral.keptRatios,
      inviter_bound_at: at,
      created_time: site.users.find(user => user.id === id)?.created_time ?? 0,
      total_topup_usd: topupOf(site, id),
      contributed_quota: sumOf(
        own.filter(({ invitee, status }) => invitee === id && ['settled', 'unlocked'].includes(status)),
      ),
      effective_marked: isEffective(site, id),
    }));
    return succeed(pageOf(rows, query));
  });

  interface Change {
    ratio?: number;
    invitee_id?: number;
    remark?: string;
  }
  const isInvitee = (owner: number, id: number | undefined) =>
    id !== undefined && site.referral.invites[id]?.inviter === owner;

  on('POST /agent/global_ratio', ({ id }, request) => {
    const { ratio = -1 } = request.json<Change>();
    if (!isAgent(site, id)) return refuse('只有代理可以调整');
    if (!(ratio >= 0 && ratio <= agentMostRatio)) return refuse('比例超出可设置的范围');
    site.referral.agentRatio = ratio;
    return succeed();
  });
  for (const name of ['direct_ratio', 'relation_ratio']) {
    on(`POST /agent/${name}`, ({ id }, request) => {
      const { ratio = 0, invitee_id: invitee = 0 } = request.json<Change>();
      if (!isAgent(site, id) || !isInvitee(id, invitee)) return refuse('只有代理可以调整自己的下级');
      if (ratio === -1) {
        delete site.referral.keptRatios[invitee];
        return succeed();
      }
      const kept = name === 'direct_ratio' ? ratio : 0.1 - ratio;
      const least = 0.1 - agentMostRatio;
      if (!(kept >= least - 1e-9 && kept <= 0.1 + 1e-9)) return refuse('比例超出可设置的范围');
      site.referral.keptRatios[invitee] = Number(kept.toFixed(4));
      return succeed();
    });
  }
  on('POST /invitee/remark', ({ id }, request) => {
    const { invitee_id: invitee, remark = '' } = request.json<Change>();
    if (!isInvitee(id, invitee)) return refuse('没有这个下级用户');
    if ([...remark].length > 50) return refuse('备注最多 50 字');
    site.referral.remarks[`${id} ${invitee}`] = remark;
    return succeed();
  });
  on('POST /agent/notice_read', () => {
    site.referral.hasReadAgentNotice = true;
    return succeed();
  });

  router.on('GET /api/invite_rebate/qr_background', async ({ query }) => {
    if (query.get('index') !== '0') return { status: 404 };
    const { default: sharp } = await import('sharp');
    const body = await sharp(Buffer.from(background)).png().toBuffer();
    return { headers: { 'content-type': 'image/png' }, body };
  });
}
