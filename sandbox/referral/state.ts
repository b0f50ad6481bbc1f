/** Who brought whom, and what it earned. Plain data of the account site: ratios are fractions, times Unix seconds. */
export interface ReferralState {
  /** The invites, by the invited user's id. */
  invites: Record<number, Invite>;
  /** The owners' remarks about invitees, by "owner invitee". */
  remarks: Record<string, string>;
  /** An agent's share of what the invitees of their invitees top up; and what single invitees keep instead. */
  agentRatio?: number;
  keptRatios: Record<number, number>;
  hasReadAgentNotice: boolean;
  rebates: InviteRebate[];
  promoters: Promoter[];
  links: PromoterLink[];
  codes: OwnedCode[];
}

export interface Invite {
  inviter: number;
  at: number;
  /** The link or the code that brought them, if it was one with a name. */
  link?: number;
  code?: number;
}

export interface InviteRebate {
  id: number;
  userId: number;
  invitee: number;
  /** The user's own invitee through whom the payer came. */
  via?: number;
  level: 1 | 2;
  topup_quota: number;
  applied_ratio: number;
  tier_ratio: number;
  rebate_quota: number;
  status: 'settled' | 'locked' | 'unlocked' | 'forfeited';
  created_at: number;
  deadline: number;
  forfeited_at: number;
  /** The number of the payer's top-up, and the tier that the user had by then. */
  topup_seq: number;
  tier: number;
}

interface Promoter {
  id: number;
  userId: number;
  name: string;
  created_at: number;
}

interface PromoterLink {
  id: number;
  promoter: number;
  seq: string;
  remark: string;
  created_at: number;
}

export interface OwnedCode {
  id: number;
  userId: number;
  code: string;
  status: 'active' | 'inactive';
  last_searched_at: number;
  takedown_reason?: string;
  takedown_admin_note?: string;
  takedown_notified: 0 | 1;
  created_at: number;
  promoter?: number;
  remark: string;
}

export const newReferralState = (): ReferralState => ({
  invites: {},
  remarks: {},
  keptRatios: {},
  hasReadAgentNotice: false,
  rebates: [],
  promoters: [],
  links: [],
  codes: [],
});
