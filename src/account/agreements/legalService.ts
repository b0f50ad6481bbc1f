import { platformHost } from '@/platform/platformHost';
import { readSiteAnswer } from '../siteAnswer';

export type AgreementType = 'user' | 'privacy';

export const legalService = {
  /** The agreement's markdown text; empty when the site has none. */
  async getAgreement(type: AgreementType): Promise<string> {
    const text = readSiteAnswer(await platformHost.http.legalGetAgreement(type), '获取协议失败');
    return typeof text === 'string' ? text : '';
  },
};
