import { isRecord } from '@/common/isRecord';
import { quotaPerUnit } from '@/common/quota';
import type { GatewayEnvelope } from '@/common/results';
import {
  readJsonSetting,
  readSetting,
  removeSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import { platformHost } from '@/platform/platformHost';
import { firstNumber, firstText, valueAt } from '../tasks/readFields';

export interface TavrelCredits {
  /** In the currency that the user sees. */
  balance: number;
  usage: number;
  affQuota: number;
  affHistoryQuota: number;
  affCount: number;
  affCode: string;
}

export interface InviteRebateSummary {
  enabled: boolean;
  rebateTarget: string;
  ruleDescription: string[];
}

const cacheMs = 5 * 60_000;

interface CachedCredits extends TavrelCredits {
  accountId: string;
}

const isCached = (value: unknown): value is CachedCredits =>
  isRecord(value) && typeof value.balance === 'number' && typeof value.affQuota === 'number';

function readCache(accountId: string): TavrelCredits | undefined {
  const cached = readJsonSetting<CachedCredits | undefined>(settingsKeys.creditsCache, isCached, undefined);
  const age = Math.abs(Date.now() - Number(readSetting(settingsKeys.creditsCacheTime)));
  if (!cached || cached.accountId !== accountId || age >= cacheMs) return undefined;
  const { accountId: _, ...credits } = cached;
  return credits;
}

/** What the account site answers about an account; fails with its own words. */
async function askSite(
  member: 'apiProxyGetUserSelfWithToken' | 'apiProxyGetUserAff' | 'apiProxyGetInviteRebateSummary',
  systemToken: string,
  accountId: string,
  failure: string,
): Promise<unknown> {
  if (!accountId || !systemToken) throw new Error('缺少必要参数: accountId 和 systemToken');
  const answer: GatewayEnvelope = await platformHost.auth[member](accountId, systemToken);
  if (!answer.success) throw new Error(answer.message || failure);
  return answer.data;
}

const numberAt = (data: unknown, ...paths: string[]) => firstNumber(data, paths) ?? 0;

export const accountData = {
  async getTavrelCredits(systemToken: string, accountId: string): Promise<TavrelCredits> {
    const cached = accountId && systemToken && readCache(accountId);
    if (cached) return cached;
    const data = await askSite('apiProxyGetUserSelfWithToken', systemToken, accountId, '获取余额失败');
    const credits: TavrelCredits = {
      balance: numberAt(data, 'balance', 'quota') / quotaPerUnit,
      usage: numberAt(data, 'usage', 'used_quota') / quotaPerUnit,
      affQuota: numberAt(data, 'aff_quota'),
      affHistoryQuota: numberAt(data, 'aff_history_quota'),
      affCount: numberAt(data, 'aff_count'),
      affCode: firstText(data, ['aff_code']) ?? '',
    };
    writeJsonSetting(settingsKeys.creditsCache, { ...credits, accountId });
    writeSetting(settingsKeys.creditsCacheTime, String(Date.now()));
    return credits;
  },

  clearTavrelCreditsCache(): void {
    removeSetting(settingsKeys.creditsCache);
    removeSetting(settingsKeys.creditsCacheTime);
  },

  async getTavrelAffCode(systemToken: string, accountId: string): Promise<string> {
    const data = await askSite('apiProxyGetUserAff', systemToken, accountId, '获取邀请码失败');
    return typeof data === 'string' ? data : '';
  },

  async getTavrelInviteRebateSummary(systemToken: string, accountId: string): Promise<InviteRebateSummary> {
    const failure = '获取邀请返佣概览失败';
    const data = await askSite('apiProxyGetInviteRebateSummary', systemToken, accountId, failure);
    const rules = valueAt(data, 'rule_description');
    return {
      enabled: valueAt(data, 'enabled') === true,
      rebateTarget: firstText(data, ['rebate_target']) ?? '',
      ruleDescription: Array.isArray(rules) ? rules.filter(rule => typeof rule === 'string') : [],
    };
  },
};
