import { quotaPerUnit } from '@/common/quota';
import type { SiteState } from './state';

/** A row of the consumption log. */
export interface SpendingRow {
  id: number;
  userId: number;
  /** 2 is a generation's spending. */
  type: 2;
  /** Unix seconds. */
  created_at: number;
  model_name: string;
  token_name: string;
  channel_name: string;
  quota: number;
  content: string;
  prompt_tokens: number;
  completion_tokens: number;
  use_time: number;
  /** What was given back of it. The log has a row of its own for that. */
  creditedBack?: number;
}

const keptRows = 1000;

/** The price of one answer of a text model. */
export const textPrice = 0.002;

/** A payment for a run, so that it can be given back: the user who paid, and the row of the log about it. */
export interface Receipt {
  userId: number;
  row: number;
  taken: number;
}

/**
 * Takes the price of a run from the account whose key was used, and notes it in that account's log. Practice money never
 * runs out: an empty account stays at nothing. A key without an account pays nothing.
 */
export function charge(site: SiteState, key: string, amount: number, model: string): Receipt | undefined {
  const token = site.apiKeys.find(known => known.key === key);
  const user = site.users.find(({ id }) => id === token?.userId);
  if (!token || !user) return undefined;
  const quota = Math.round(amount * quotaPerUnit);
  const taken = Math.min(quota, user.quota);
  user.quota -= taken;
  user.used_quota += quota;
  const row: SpendingRow = {
    id: (site.spending.at(-1)?.id ?? 0) + 1,
    userId: user.id,
    type: 2,
    created_at: Math.floor(Date.now() / 1000),
    model_name: model,
    token_name: token.name,
    channel_name: '练习渠道',
    quota,
    content: '练习环境，未产生真实费用',
    prompt_tokens: 0,
    completion_tokens: 0,
    use_time: 0,
  };
  site.spending = [...site.spending.slice(1 - keptRows), row];
  return { userId: user.id, row: row.id, taken };
}

/** Gives the price of a failed run back, once. */
export function giveBack(site: SiteState, { userId, row: id, taken }: Receipt): void {
  const user = site.users.find(one => one.id === userId);
  const row = site.spending.find(one => one.id === id);
  if (!user || !row?.quota) return;
  user.quota += taken;
  user.used_quota -= row.quota;
  Object.assign(row, { quota: 0, creditedBack: row.quota });
}

/** The log as the site shows it: what a failed run has cost stays, and is credited back. */
export const logRows = (spending: readonly SpendingRow[]) =>
  spending.flatMap(({ creditedBack = 0, ...row }) => {
    const charged = { ...row, quota: row.quota + creditedBack };
    return creditedBack
      ? [charged, { ...row, id: -row.id, type: 6, quota: creditedBack, content: '任务失败，已退回' }]
      : [charged];
  });
