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
import { sendWindowEvent } from '@/common/windowEvents';
import { platformHost } from '@/platform/platformHost';
import { AccountApiError } from '../../siteRequests';

export interface TavrelCredits {
  /** In the currency that the user sees. */
  balance: number;
  usage: number;
  affQuota: number;
  affHistoryQuota: number;
  affCount: number;
  affCode: string;
}

interface CachedCredits extends TavrelCredits {
  accountId: string;
}

const cacheMs = 5 * 60_000;

/** Counts the changes of the balance: what was asked before one must not fill the cache after it. */
let changes = 0;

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
export async function askSite(
  member: 'apiProxyGetUserSelfWithToken' | 'apiProxyGetUserAff' | 'apiProxyGetInviteRebateSummary',
  systemToken: string,
  accountId: string,
  failure: string,
): Promise<unknown> {
  if (!accountId || !systemToken) throw new Error('缺少必要参数: accountId 和 systemToken');
  const answer: GatewayEnvelope = await platformHost.auth[member](accountId, systemToken);
  if (answer.success) return answer.data;
  throw new AccountApiError(answer.message || failure, answer.__status === 401 ? 'AUTH' : 'BUSINESS');
}

export async function getTavrelCredits(systemToken: string, accountId: string): Promise<TavrelCredits> {
  const cached = accountId && systemToken && readCache(accountId);
  if (cached) return cached;
  const changesBefore = changes;
  const answer = await askSite('apiProxyGetUserSelfWithToken', systemToken, accountId, '获取余额失败');
  const self = isRecord(answer) ? answer : {};
  const numberOf = (value: unknown) => Number(value) || 0;
  const credits: TavrelCredits = {
    balance: numberOf(self.balance ?? self.quota) / quotaPerUnit,
    usage: numberOf(self.usage ?? self.used_quota) / quotaPerUnit,
    affQuota: numberOf(self.aff_quota),
    affHistoryQuota: numberOf(self.aff_history_quota),
    affCount: numberOf(self.aff_count),
    affCode: typeof self.aff_code === 'string' ? self.aff_code : '',
  };
  if (changes === changesBefore) {
    writeJsonSetting(settingsKeys.creditsCache, { ...credits, accountId });
    writeSetting(settingsKeys.creditsCacheTime, String(Date.now()));
  }
  return credits;
}

export function clearBalanceCache(): void {
  changes++;
  removeSetting(settingsKeys.creditsCache);
  removeSetting(settingsKeys.creditsCacheTime);
}

/** Money came or went: every balance on the screen is read again, and the others when they next show. */
export function announceBalanceChange(): void {
  clearBalanceCache();
  sendWindowEvent('orvex_balance_changed');
}
