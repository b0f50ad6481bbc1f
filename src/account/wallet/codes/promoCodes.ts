import { errorMessage } from '@/common/errors';
import { quotaPerUnit } from '@/common/quota';
import { readAccountCredentials } from '@/platform/identity';
import { AccountApiError } from '../../siteRequests';
import { announceBalanceChange, clearBalanceCache, getTavrelCredits } from '../balance/credits';
import { formatYuan } from '../currency';
import { type Reward, secretCodeApi } from './secretCodeApi';

export interface ResultLine {
  text: string;
  tone: 'success' | 'neutral' | 'error';
}

export const secretCodeShape = /^[\p{Script=Han}A-Za-z\d]{5,10}$/u;

export function promoRoute(input: string, secretCodesOn: boolean) {
  const value = input.trim();
  if (!value) return undefined;
  return { kind: secretCodesOn && secretCodeShape.test(value) ? 'secret_code' : 'redeem', value } as const;
}

/** All that the account was ever given, in quota: spending doesn't change it. */
async function readGivenQuota(): Promise<number> {
  clearBalanceCache();
  const { systemToken, accountId } = readAccountCredentials();
  const { balance, usage } = await getTavrelCredits(systemToken, accountId);
  return Math.round((balance + usage) * quotaPerUnit);
}

/**
 * Answers the quota credited; nothing when nobody knows. The site's answer may be cut off or led elsewhere after it has
 * credited the code: then only the balance tells.
 */
async function redeem(code: string): Promise<number | undefined> {
  const before = await readGivenQuota().catch(() => Number.NaN);
  const askBalance = async () => {
    const credited = (await readGivenQuota().catch(() => Number.NaN)) - before;
    return credited > 0 ? credited : undefined;
  };
  try {
    const quota: unknown = await secretCodeApi.redeem(code);
    return typeof quota === 'number' && quota > 0 ? quota : await askBalance();
  } catch (error) {
    const credited = await askBalance();
    // Only the site's own refusal says that nothing was credited.
    const isRefused = error instanceof AccountApiError && error.kind !== 'NETWORK';
    if (credited === undefined && isRefused) throw error;
    return credited;
  } finally {
    announceBalanceChange();
  }
}

/** Searches a secret code or redeems a code, whichever the input is, and answers what to show. */
export async function submitPromoCode(
  input: string,
  secretCodesOn: boolean,
): Promise<{ line?: ResultLine; rewards?: Reward[] }> {
  const say = (tone: ResultLine['tone'], text: string) => ({ line: { tone, text } });
  const route = promoRoute(input, secretCodesOn);
  if (!route) return say('neutral', secretCodesOn ? '请输入暗号或兑换码' : '请输入兑换码');
  try {
    if (route.kind === 'redeem') {
      const quota = await redeem(route.value);
      return quota === undefined
        ? say('neutral', '没有收到兑换结果，暂不确定是否到账。请先查看余额，再重试。')
        : say('success', `兑换成功，到账 ${formatYuan(quota)}`);
    }
    const { rewards, result, message = '', inviter } = await secretCodeApi.search(route.value);
    if (rewards?.length) return { rewards };
    if (result !== 'bound') return say('neutral', message);
    return say(
      'success',
      inviter?.display_name ? `${message} · 已绑定上级 ${inviter.display_name}` : message,
    );
  } catch (error) {
    return say('error', errorMessage(error, '操作失败，请稍后重试'));
  }
}
