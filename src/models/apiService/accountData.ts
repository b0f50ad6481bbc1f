/*
 * Groups balance calls with readings of a user's invitation data, and brings the site's loosely
 * typed answers into fixed shapes.
 */
import { askSite, clearBalanceCache, getTavrelCredits } from '@/account/wallet/balance/credits';
import { firstText, valueAt } from '../tasks/readFields';

export interface InviteRebateSummary {
  enabled: boolean;
  rebateTarget: string;
  ruleDescription: string[];
}

export const accountData = {
  getTavrelCredits,
  clearTavrelCreditsCache: clearBalanceCache,

  async getTavrelAffCode(systemToken: string, accountId: string): Promise<string> {
    const data = await askSite('apiProxyGetUserAff', systemToken, accountId, '获取邀请码失败');
    // Anything but a string, such as an object, becomes an empty code.
    return typeof data === 'string' ? data : '';
  },

  async getTavrelInviteRebateSummary(systemToken: string, accountId: string): Promise<InviteRebateSummary> {
    const failure = '获取邀请返佣概览失败';
    const data = await askSite('apiProxyGetInviteRebateSummary', systemToken, accountId, failure);
    const rules = valueAt(data, 'rule_description');
    // Only a literal `true` enables the rebate, so 1 or "true" gives false. Of the rules, strings
    // alone are kept: ['a', 3] becomes ['a'].
    return {
      enabled: valueAt(data, 'enabled') === true,
      rebateTarget: firstText(data, ['rebate_target']) ?? '',
      ruleDescription: Array.isArray(rules) ? rules.filter(rule => typeof rule === 'string') : [],
    };
  },
};
