import { createFamilyClient } from '@/account/familyClient';

/**
 * What the account site knows of the users whom somebody has invited. Times are Unix seconds, ratios
 * fractions, and amounts named "quota" the site's quota.
 */
export interface InviteRebateSummary {
  enabled?: boolean;
  /** False on a site with the older scheme, which knows no agents. */
  l2_scheme_enabled?: boolean;
  is_agent?: boolean;
  promoter_enabled?: boolean;
  agent_banner?: string;
  qr_posters?: QrPosterTemplate[] | null;
  funds?: RebateFunds;
  tier_invite_count: number;
  effective_aff_count: number;
  tiers?: RebateTier[] | null;
  current_tier?: RebateTier;
  /** Absent at the highest. */
  next_tier?: RebateTier;
  invites_to_next_tier?: number;
  current_l1_ratio: number;
  agent_l1_effective_ratio?: number;
  agent_l2_effective_ratio: number;
  /** The most that the agent may take. */
  agent_l2_base_ratio: number;
  /** An amount of money. */
  min_topup_for_effective: number;
}

export interface RebateFunds {
  settled_quota: number;
  locked_quota: number;
  locked_count: number;
  expiring_count: number;
  expiring_quota: number;
  forfeited_quota: number;
  total_rebate_quota: number;
  aff_quota: number;
}

export interface RebateTier {
  min_invites: number;
  max_invites?: number | null;
  /** How many top-ups of each invitee bring a rebate; below 0 all do. */
  max_topup_count: number;
}

/** Where a poster leaves room for the QR code, in percent of the picture. The picture itself is asked for by its place in the list. */
export interface QrPosterTemplate {
  url: string;
  size_pct: number;
  x_pct: number;
  y_pct: number;
  white_backing?: boolean;
}

export interface RebateLogEntry {
  id: number;
  created_at: number;
  invitee_username: string;
  /** Through whom the payer came, if not directly. */
  via_username?: string;
  topup_amount: number;
  /** 1 direct, 2 through an invitee. */
  level: number;
  applied_ratio?: number;
  tier_ratio: number;
  rebate_quota: number;
  status: string;
  /** When a locked rebate is lost; 0 when never. */
  deadline: number;
  forfeited_at: number;
  tier?: number;
  topup_seq?: number;
}

export interface Invitee {
  user_id: number;
  username: string;
  remark?: string;
  level: number;
  direct_inviter_id?: number;
  relation?: string;
  applied_ratio: number;
  ratio_overridden?: boolean;
  /** What this invitee keeps of their own invitees' top-ups. */
  child_l1_ratio: number;
  child_ratio_overridden?: boolean;
  inviter_bound_at: number;
  created_time: number;
  total_topup_usd?: number;
  contributed_quota: number;
  effective_marked?: boolean;
}

interface Brought {
  invited: number;
  effective: number;
  revenue_quota: number;
}

export interface PromoterSummary extends Brought {
  promoter_count: number;
}

export interface PromoterRow extends Brought {
  /** 0 for whoever came by the plain link. */
  promoter_id: number;
  name: string;
  link_count: number;
  code_count: number;
  created_at: number;
}

/** A link or a secret code of a promoter. */
export interface PromotionMaterial extends Brought {
  material_type: string;
  material_id: number;
  /** A link's mark in the invite address. */
  seq?: string;
  /** A code's text. */
  content?: string;
  status: string;
  remark?: string;
  created_at: number;
}

export interface PromoterInvitee {
  user_id: number;
  username: string;
  registered_at: number;
  effective?: boolean;
  revenue_quota: number;
}

export interface UnboundCode {
  id: number;
  code: string;
}

export interface Rows<Row> {
  items?: Row[] | null;
  total?: number;
}

export type PageRange = { p: number; page_size: number };

const request = createFamilyClient('Distribution', {
  language: 'zh-CN',
  expiredText: '未登录或会话已过期,请重新登录',
});

const rebates = '/api/user/invite_rebate';
const promoters = '/api/user/promoter';

export const referralClient = {
  getSummary: () => request<InviteRebateSummary>('GET', `${rebates}/summary`),
  getLogs: (query: PageRange & { level?: string; status?: string; invitee_id?: number }) =>
    request<Rows<RebateLogEntry>>('GET', `${rebates}/logs`, { query }),
  getInvitees: (query: PageRange) => request<Rows<Invitee>>('GET', `${rebates}/invitees`, { query }),
  getAffCode: () => request<string>('GET', '/api/user/aff'),
  setGlobalRatio: (ratio: number) => request('POST', `${rebates}/agent/global_ratio`, { body: { ratio } }),
  /** With -1 the invitee follows the global split again. */
  setDirectRatio: (invitee_id: number, ratio: number) =>
    request('POST', `${rebates}/agent/direct_ratio`, { body: { invitee_id, ratio } }),
  setInviteeRemark: (invitee_id: number, remark: string) =>
    request('POST', `${rebates}/invitee/remark`, { body: { invitee_id, remark } }),
  markAgentNoticeRead: () => request('POST', `${rebates}/agent/notice_read`),

  getPromoterSummary: () => request<PromoterSummary>('GET', `${promoters}/summary`),
  getPromoterList: (query: PageRange & { keyword: string }) =>
    request<Rows<PromoterRow>>('GET', `${promoters}/list`, { query }),
  createPromoter: (name: string) => request('POST', promoters, { body: { name } }),
  renamePromoter: (id: number, name: string) => request('PUT', `${promoters}/${id}`, { body: { name } }),
  createPromoterLink: (id: number, remark: string) =>
    request<{ seq: string }>('POST', `${promoters}/${id}/links`, { body: { remark } }),
  updatePromoterLink: (linkId: number, remark: string) =>
    request('PUT', `${promoters}/links/${linkId}`, { body: { remark } }),
  getPromoterMaterials: (id: number) =>
    request<Rows<PromotionMaterial>>('GET', `${promoters}/${id}/materials`),
  getUnboundCodes: () => request<Rows<UnboundCode>>('GET', `${promoters}/unbound_codes`),
  bindPromoterCode: (id: number, body: { remark: string; code_id?: number; new_code?: string }) =>
    request('POST', `${promoters}/${id}/codes`, { body }),
  updatePromoterCode: (codeId: number, remark: string) =>
    request('PUT', `${promoters}/codes/${codeId}`, { body: { remark } }),
  getPromoterInvitees: (query: PageRange & { material_type?: string; material_id?: number }) =>
    request<Rows<PromoterInvitee>>('GET', `${promoters}/invitees`, { query }),
};
