import type { PaymentAnswer } from '@/common/bridge/paymentApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { emitTokenUpdated, readAccountCredentials, readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { recoveredCredentials } from '@/platform/tokenRecoverer';
import { getStoredCookies, recoverTavrelSession } from '../../desktopSession';
import { readSiteAnswer } from '../../siteAnswer';
import { AccountApiError } from '../../siteRequests';
import { getSiteStatus } from '../../siteStatus';
import { userService } from '../../userService';

const log = createLog('paymentService');

/** Payments go by the session's cookies, which are read anew for every try. */
type PaymentCall<Data> = (accountId: string, cookies: string) => Promise<PaymentAnswer<Data>>;

async function callRaw<Data>(call: PaymentCall<Data>): Promise<PaymentAnswer<Data>> {
  try {
    return await call(readAccountId(), getStoredCookies());
  } catch (error) {
    log.error('IPC call failed:', error);
    throw new AccountApiError(errorMessage(error, '网络请求失败'), 'NETWORK');
  }
}

/** Only a 401 is tried again: after any other failure the site may have taken the order. */
async function authedCall<Data>(call: PaymentCall<Data>): Promise<Data> {
  const accountId = readAccountId();
  if (!accountId) throw new AccountApiError('会话已过期', 'AUTH');
  let answer = await callRaw(call);
  if (answer.statusCode === 401) {
    const recovery = await recoverTavrelSession();
    if (!recovery.success) throw new AccountApiError(recovery.message || '会话已过期', 'AUTH');
    // An order is never repeated in the name of whoever has logged in meanwhile.
    if (readAccountId() !== accountId) throw new AccountApiError('会话已过期', 'AUTH');
    const renewed = recoveredCredentials(recovery);
    if (renewed) emitTokenUpdated(renewed);
    answer = await callRaw(call);
    if (answer.statusCode === 401) throw new AccountApiError('重新登录后仍未通过鉴权', 'AUTH');
  }
  const data = readSiteAnswer(answer, '请求失败');
  if (data == null) throw new AccountApiError('请求失败', 'BUSINESS');
  return data;
}

/** The account site's payment side. Calls fail with an `AccountApiError`. */
export const paymentService = {
  getStatus: getSiteStatus,
  getTopupInfo: () => authedCall((id, cookies) => platformHost.http.paymentGetTopupInfo(id, cookies)),
  quoteEpayAmount: async (amount: number) => ({
    money: String(
      await authedCall((id, cookies) => platformHost.http.paymentQuoteAmount(id, cookies, amount)),
    ),
  }),
  lakalaPay: (amount: number) =>
    authedCall((id, cookies) => platformHost.http.paymentLakalaPay(id, cookies, amount)),
  lakalaQueryOrder: (tradeNo: string) =>
    authedCall((id, cookies) => platformHost.http.paymentLakalaOrderQuery(id, cookies, tradeNo)),

  /** Brings the stored user's quota up to date. Never fails. */
  async refreshUserSelf(): Promise<void> {
    const { accountId, systemToken } = readAccountCredentials();
    if (!systemToken) return;
    try {
      const { success, data } = await platformHost.auth.apiProxyGetUserSelfWithToken(accountId, systemToken);
      const user = userService.getCurrentUser();
      if (!success || !data || !user || String(user.apiId) !== accountId) return;
      userService.updateUser({ ...user, quota: data.quota, used_quota: data.used_quota });
    } catch (error) {
      log.warn('refreshUserSelf failed:', error);
    }
  },
};
