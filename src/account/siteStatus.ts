import type { SiteStatus } from '@/common/bridge/paymentApi';
import { platformHost } from '@/platform/platformHost';
import { readSiteAnswer } from './siteAnswer';

/** What the account site offers; public, so no login is needed. */
export async function getSiteStatus(): Promise<SiteStatus> {
  return readSiteAnswer(await platformHost.http.paymentGetStatus(), '获取站点状态失败') ?? {};
}
