import type { SiteStatus } from '@/common/bridge/paymentApi';
import { platformHost } from '@/platform/platformHost';
import { AccountApiError } from './siteRequests';

/** What the account site offers; public, so no login is needed. */
export async function getSiteStatus(): Promise<SiteStatus> {
  const { statusCode, body } = await platformHost.http.paymentGetStatus();
  if (statusCode === 0) throw new AccountApiError(body?.message || '网络请求失败', 'NETWORK');
  if (body?.success !== true || !body.data) {
    throw new AccountApiError(body?.message || '获取站点状态失败', 'BUSINESS');
  }
  return body.data;
}
