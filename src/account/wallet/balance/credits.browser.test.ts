import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, expect, it, vi } from 'vitest';
import { clearBalanceCache, getTavrelCredits } from './credits';

let leave = () => {};
afterEach(() => {
  vi.useRealTimers();
  clearBalanceCache();
  leave();
});

const user = { quota: 1_000_000, used_quota: 250_000, aff_quota: 3, aff_code: 'ABCD' };

it('the balance is remembered for five minutes, for its own account', async () => {
  vi.useFakeTimers({ now: 1_000_000 });
  const apiProxyGetUserSelfWithToken = vi.fn(async () => ({ success: true, data: user as never }));
  ({ leave } = enterDesktop({ apiProxyGetUserSelfWithToken }));
  const credits = {
    balance: 2,
    usage: 0.5,
    affQuota: 3,
    affHistoryQuota: 0,
    affCount: 0,
    affCode: 'ABCD',
  };
  expect(await getTavrelCredits('token', '7')).toEqual(credits);
  vi.advanceTimersByTime(299_999);
  expect(await getTavrelCredits('token', '7')).toEqual(credits);
  expect(apiProxyGetUserSelfWithToken).toHaveBeenCalledTimes(1);
  await getTavrelCredits('token', '8');
  expect(apiProxyGetUserSelfWithToken).toHaveBeenLastCalledWith('8', 'token');
  vi.advanceTimersByTime(300_000);
  await getTavrelCredits('token', '8');
  expect(apiProxyGetUserSelfWithToken).toHaveBeenCalledTimes(3);
});

it('what the site refuses is said in its words, and nothing is remembered', async () => {
  const refused = async () => ({ success: false, message: '账号已停用' });
  ({ leave } = enterDesktop({ apiProxyGetUserSelfWithToken: refused }));
  await expect(getTavrelCredits('token', '7')).rejects.toThrow('账号已停用');
  await expect(getTavrelCredits('', '7')).rejects.toThrow('缺少必要参数');
});
