import { platformHost } from '@/platform/platformHost';
import { AccountApiError } from '../siteRequests';

export type AgreementType = 'user' | 'privacy';

export const legalService = {
  /** The agreement's markdown text; empty when the site has none. */
  async getAgreement(type: AgreementType): Promise<string> {
    const { statusCode, body } = await platformHost.http.legalGetAgreement(type);
    if (statusCode === 0) throw new AccountApiError(body?.message || '网络请求失败', 'NETWORK');
    if (body?.success !== true) throw new AccountApiError(body?.message || '获取协议失败', 'BUSINESS');
    return typeof body.data === 'string' ? body.data : '';
  },
};
