/*
 * Answers the app's HTTP calls through the web back end. Admin calls go below /api/admin and come
 * back as a success or failure record. Calls to the account site go through askSiteWithStatus,
 * whose pair of status and body serves payments and agreements directly, while askSite folds it
 * into a plain envelope for the other calls. createWebHttpFacet joins both with the gateway
 * requests and gives fixed refusals for what the web version doesn't offer.
 */
import { isAllowedPath } from '@/common/accountSite/allowedPaths';
import { refuse } from '@/common/accountSite/answers';
import type { AdminApiRequest, AdminApiResult } from '@/common/bridge/adminApi';
import type { PaymentAnswer } from '@/common/bridge/paymentApi';
import { errorMessage } from '@/common/errors';
import type { GatewayEnvelope } from '@/common/results';
import { textOrEmpty } from '@/common/texts';
import type { HttpFacet } from '../../platformHost';
import { unsupportedResult } from '../../unsupported';
import { askBackEnd } from './backEnd';
import { gatewayRequests } from './gatewayRequests';
import { fetchMediaBlob } from './remoteMedia';

const usualTimeoutMs = 15_000;

async function adminApi({ method, path, body, timeoutMs }: AdminApiRequest): Promise<AdminApiResult> {
  try {
    // A body given with GET or DELETE is dropped, since fetch throws on a GET that has one.
    const sent = method === 'GET' || method === 'DELETE' ? undefined : body;
    // Only a missing timeout becomes 15 seconds; a 0 is passed on as it is.
    const answer = await askBackEnd(method, `/api/admin${path}`, sent, timeoutMs ?? usualTimeoutMs);
    if (answer.ok) return { success: true, data: answer.body };
    // The answer's own fields are spread first, so the ones set after them win and a failed call
    // can't claim success. A 502 without JSON gives the code "HTTP_502" and the error "请求失败
    // (502)".
    const { status, fields } = answer;
    return {
      ...fields,
      success: false,
      httpStatus: status,
      code: textOrEmpty(fields.code) || `HTTP_${status}`,
      error: textOrEmpty(fields.message) || textOrEmpty(fields.error) || `请求失败 (${status})`,
    };
  } catch (error) {
    // No answer came, so there is no httpStatus here; callers can tell this case by its code.
    return { success: false, code: 'NETWORK_ERROR', error: errorMessage(error) };
  }
}

async function askSiteWithStatus<Data>(method: string, path: string, body?: unknown) {
  try {
    const answer = await askBackEnd(method, path, body, usualTimeoutMs);
    return { statusCode: answer.status, body: answer.body } as PaymentAnswer<Data>;
  } catch {
    // Status 0 stands for no answer at all. A refusal by the site keeps its real status and body,
    // so callers need no catch for either.
    return { statusCode: 0, body: refuse('网络请求失败') };
  }
}

/** The account site's own answer, as the session's user. */
export async function askSite<Data>(
  method: string,
  path: string,
  sent?: unknown,
): Promise<GatewayEnvelope<Data>> {
  const { statusCode, body } = await askSiteWithStatus<Data>(method, path, sent);
  // Checked before the body, so an ended session gives the same text and `__status` whatever the
  // site wrote.
  if (statusCode === 401) return { ...refuse('未登录或会话已过期，请重新登录'), __status: 401 };
  // The body is null when the answer was no JSON: a proxy's error page with status 502 becomes a
  // refusal that reads "HTTP 502".
  return body ?? refuse(`HTTP ${statusCode}`);
}

const get = (path: string) => askSite('GET', path);
const post = (path: string, body: unknown) => askSite('POST', path, body);
/**
 * Has the shape of a payment answer, so callers treat it like a refusal from the site, though no
 * request is made.
 */
const noCmb = async () => ({ statusCode: 501, body: refuse('网页版不支持招商银行支付') });

/** The session's cookie says who asks: the ids, tokens and cookies that callers pass are not sent. */
export const createWebHttpFacet = () =>
  ({
    ...gatewayRequests,
    adminApi,
    // fetchMediaBlob tells its failures by throwing; they become failure values here. The medium
    // is held in memory as a whole.
    async proxyFetch(address) {
      try {
        const blob = await fetchMediaBlob(address);
        return { success: true, buffer: new Uint8Array(await blob.arrayBuffer()), contentType: blob.type };
      } catch (error) {
        return { success: false, error: errorMessage(error) };
      }
    },
    geminiImageGenerate: async () => ({
      ok: false,
      error: unsupportedResult('web.geminiImageGenerate').error,
    }),

    apiProxyBillingGet: get,
    apiProxyRealPersonGet: get,
    apiProxySecretCodeGet: get,
    apiProxyDistributionGet: get,
    apiProxyCheckinGet: get,
    apiProxyRealPersonPost: post,
    apiProxySecretCodePost: post,
    apiProxyDistributionPost: post,
    apiProxyCheckinPost: post,
    apiProxyDistributionPut: (path, body) => askSite('PUT', path, body),
    // A path outside the allowed list is answered here without a request, and the message sends
    // the user to the site.
    apiProxyTradeWalletGet: async path =>
      isAllowedPath('tradeWallet', 'GET', path)
        ? get(path)
        : { ...unsupportedResult('web.tradeWallet'), message: '该操作请前往站点完成' },

    paymentGetStatus: () => askSiteWithStatus('GET', '/api/status'),
    paymentGetTopupInfo: () => askSiteWithStatus('GET', '/api/user/topup/info'),
    // The unused parameters hold their places, so that `amount` is still taken from the third
    // argument.
    paymentQuoteAmount: (_id, _cookies, amount) => askSiteWithStatus('POST', '/api/user/amount', { amount }),
    paymentLakalaPay: (_id, _cookies, amount) =>
      askSiteWithStatus('POST', '/api/user/lakala/pay', { amount }),
    // Encoding keeps a "&" or "#" in the number from changing the query.
    paymentLakalaOrderQuery: (_id, _cookies, tradeNo) =>
      askSiteWithStatus('GET', `/api/user/lakala/order?trade_no=${encodeURIComponent(tradeNo)}`),
    paymentCmbPay: noCmb,
    paymentCmbOrderQuery: noCmb,
    // Any kind other than "user" gets the privacy policy.
    legalGetAgreement: kind =>
      askSiteWithStatus('GET', kind === 'user' ? '/api/user-agreement' : '/api/privacy-policy'),
  }) satisfies Partial<HttpFacet>;
