import { quotaPerUnit } from '@/common/quota';
import type { SiteState, SiteUser } from '../site/state';
import type { Invite, InviteRebate } from './state';

/** An invitee counts once they have topped up this much, in yuan. */
export const effectiveTopup = 10;
/** The share of a top-up that their inviter and the agent above divide, when an invitee's invitee pays. */
const pool = 0.1;
export const agentMostRatio = 0.06;
const directRatio = 0.05;
const unlockDays = 30;

/** The more valid invites, the more of an invitee's top-ups bring a rebate; -1 is all of them. */
export const tiers = [
  { min_invites: 0, max_invites: 2, max_topup_count: 1 },
  { min_invites: 3, max_invites: 9, max_topup_count: 3 },
  { min_invites: 10, max_invites: null, max_topup_count: -1 },
];

export const nowSeconds = (): number => Math.floor(Date.now() / 1000);

/** The first account is an agent. */
export const isAgent = (site: SiteState, id: number) => site.users[0]?.id === id;

export const agentRatioOf = ({ referral }: SiteState) => referral.agentRatio ?? agentMostRatio;

/** The share of their own invitees' top-ups that an agent's invitee keeps. */
export const keptRatioOf = (site: SiteState, id: number) =>
  site.referral.keptRatios[id] ?? Number((pool - agentRatioOf(site)).toFixed(4));

/** The sum of a user's paid top-ups, in yuan. */
export const topupOf = ({ orders }: SiteState, id: number) =>
  Object.values(orders).reduce(
    (sum, order) => sum + (order.userId === id && order.status === 'success' ? order.amount : 0),
    0,
  );

export const invitesOf = ({ referral }: SiteState, inviter: number) =>
  Object.entries(referral.invites)
    .filter(([, invite]) => invite.inviter === inviter)
    .map(([id, invite]) => ({ id: Number(id), ...invite }));

export const isEffective = (site: SiteState, id: number) => topupOf(site, id) >= effectiveTopup;

export const effectiveInvites = (site: SiteState, inviter: number) =>
  invitesOf(site, inviter).filter(({ id }) => isEffective(site, id)).length;

export const tierOf = (site: SiteState, inviter: number) =>
  tiers.findLastIndex(({ min_invites }) => effectiveInvites(site, inviter) >= min_invites);

/** Binds a new user to whoever invited them, once and for all. */
export function bindInvite(site: SiteState, user: SiteUser, invite: Omit<Invite, 'at'>): boolean {
  const isTaken = site.referral.invites[user.id] !== undefined || invite.inviter === user.id;
  if (!isTaken) site.referral.invites[user.id] = { ...invite, at: nowSeconds() };
  return !isTaken;
}

const coversTopup = (tier: number, count: number) => {
  const most = tiers[tier]?.max_topup_count ?? 0;
  return most < 0 || count <= most;
};

/** Unlocks what a higher tier covers, and forfeits what has waited too long. */
export function updateRebates(site: SiteState, userId: number): InviteRebate[] {
  const own = site.referral.rebates.filter(rebate => rebate.userId === userId);
  const tier = tierOf(site, userId);
  for (const rebate of own) {
    if (rebate.status !== 'locked') continue;
    if (rebate.deadline <= nowSeconds()) {
      Object.assign(rebate, { status: 'forfeited', forfeited_at: rebate.deadline });
    } else if (coversTopup(tier, rebate.topup_seq))
      Object.assign(rebate, { status: 'unlocked', deadline: 0 });
  }
  return own;
}

/** A user has topped up: whoever invited them earns, and perhaps the agent above. */
export function rebateTopup(site: SiteState, payer: number, yuan: number): void {
  const { invites, rebates } = site.referral;
  const invite = invites[payer];
  if (!invite) return;
  const topup_seq = Object.values(site.orders).filter(
    ({ userId, status }) => userId === payer && status === 'success',
  ).length;

  function add(userId: number, level: 1 | 2, ratio: number, via?: number) {
    const tier = tierOf(site, userId);
    const isLocked = !coversTopup(tier, topup_seq);
    const created_at = nowSeconds();
    const topup_quota = yuan * quotaPerUnit;
    rebates.push({
      id: rebates.length + 1,
      userId,
      invitee: payer,
      via,
      level,
      topup_quota,
      applied_ratio: ratio,
      tier_ratio: ratio,
      rebate_quota: Math.round(topup_quota * ratio),
      status: isLocked ? 'locked' : 'settled',
      created_at,
      deadline: isLocked ? created_at + unlockDays * 86_400 : 0,
      forfeited_at: 0,
      topup_seq,
      tier: tier + 1,
    });
  }

  const above = invites[invite.inviter]?.inviter;
  const agent = above !== undefined && isAgent(site, above) ? above : undefined;
  const direct =
    agent === undefined ? directRatioOf(site, invite.inviter) : keptRatioOf(site, invite.inviter);
  add(invite.inviter, 1, direct);
  const rest = Number((pool - direct).toFixed(4));
  if (agent !== undefined && rest > 0) add(agent, 2, rest, invite.inviter);
  updateRebates(site, invite.inviter);
}

export const directRatioOf = (site: SiteState, id: number) => (isAgent(site, id) ? pool : directRatio);
