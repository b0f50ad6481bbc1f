import type { PaymentAnswer } from '@/common/bridge/paymentApi';
import { AccountApiError } from './siteRequests';

/** The data of a public answer of the account site. Fails with the site's own words, else with `refusal`. */
export function readSiteAnswer<Data>(
  { statusCode, body }: PaymentAnswer<Data>,
  refusal: string,
): Data | undefined {
  if (statusCode === 0) throw new AccountApiError(body?.message || '网络请求失败', 'NETWORK');
  if (body?.success !== true) throw new AccountApiError(body?.message || refusal, 'BUSINESS');
  return body.data;
}
