/*
 * Registers the channels through which a page calls account-site paths it chooses itself, within
 * six path families. Each channel fixes a family and an HTTP method through `get` or `send`; the
 * page supplies the path, the credentials and, for writes, the body. Everything then runs through
 * `call`, which checks path and credentials before `envelopeCall` sends the request, and `judge`
 * turns the status and body into the envelope the page receives.
 */
import { friendlyAccountError } from '@/common/accountSite/accountErrors';
import { isAllowedPath, type ProxyFamily } from '@/common/accountSite/allowedPaths';
import { refuse } from '@/common/accountSite/answers';
import type { GatewayEnvelope } from '@/common/results';
import { isUsableText } from '@/common/texts';
import type { ChannelRegistry } from '../../channels';
import { credentials, envelopeCall } from '../accountCall';
import type { Gateway } from '../gateway';

interface Wording {
  /**
   * Answered when the path is not allowed for the family and method; nothing has been sent by
   * then.
   */
  refusal: string;
  /**
   * Used when a request throws an error without text. Left out, as for `tradeWallet`, it reaches
   * `envelopeCall` as undefined and that function's default text applies.
   */
  fallback?: string;
}

const wordings: Record<ProxyFamily, Wording> = {
  billing: { refusal: '非法的账单查询路径', fallback: '账单查询代理失败' },
  realPerson: { refusal: '非法的真人素材库路径', fallback: '真人素材库代理失败' },
  secretCode: { refusal: '非法的暗号路径', fallback: '暗号代理失败' },
  distribution: { refusal: '非法的分销路径', fallback: '分销代理失败' },
  tradeWallet: { refusal: '非法的交易钱包路径' },
  checkin: { refusal: '非法的签到路径', fallback: '签到代理失败' },
};

const expiredSession = { success: false, message: '未登录或会话已过期，请重新登录', __status: 401 };

/** A gateway before the site fails with a body of its own, which a page would take for an empty success. */
function judge(statusCode: number, envelope: GatewayEnvelope): GatewayEnvelope {
  // Tested before the general rule, so a 401 gets this answer even when the site sent its own
  // `success: false` body. The page can tell it by `__status` 401.
  if (statusCode === 401) return expiredSession;
  // A 502 whose JSON lacks `success: false` becomes a refusal for "HTTP 502"; a 400 with `success:
  // false` passes through and keeps the site's own message.
  return statusCode >= 400 && envelope?.success !== false
    ? refuse(friendlyAccountError(`HTTP ${statusCode}`))
    : envelope;
}

/** The account-site paths that a page may call by itself. Every other path is refused before anything is sent. */
export function registerAllowListedProxyHandlers(channels: ChannelRegistry, gateway: Gateway): void {
  async function call(
    family: ProxyFamily,
    method: 'GET' | 'POST' | 'PUT',
    path: string,
    body: unknown,
    accountId: string,
    systemToken: string,
  ): Promise<GatewayEnvelope> {
    const { refusal, fallback } = wordings[family];
    // The method is part of the check, so a path allowed for GET is not thereby allowed for POST.
    if (!isAllowedPath(family, method, path)) return refuse(refusal);
    if (!isUsableText(accountId) || !isUsableText(systemToken)) return refuse('缺少必要鉴权参数');
    return envelopeCall(
      gateway,
      {
        method,
        path,
        headers: {
          ...credentials.bearer(accountId, systemToken),
          ...(family === 'tradeWallet' && { 'Accept-Language': 'zh-CN' }),
        },
        body: body ?? undefined,
        fallback,
        idleTimeout: { ms: 15_000, message: '请求超时' },
      },
      ({ statusCode }, envelope) => judge(statusCode, envelope),
    );
  }

  const get =
    (family: ProxyFamily) =>
    (path: string, ...account: [accountId: string, systemToken: string]) =>
      call(family, 'GET', path, undefined, ...account);
  const send =
    (family: ProxyFamily, method: 'POST' | 'PUT') =>
    (path: string, body: unknown, ...account: [accountId: string, systemToken: string]) =>
      call(family, method, path, body, ...account);

  channels.handle('apiProxyBillingGet', get('billing'));
  channels.handle('apiProxyRealPersonGet', get('realPerson'));
  channels.handle('apiProxyRealPersonPost', send('realPerson', 'POST'));
  channels.handle('apiProxySecretCodeGet', get('secretCode'));
  channels.handle('apiProxySecretCodePost', send('secretCode', 'POST'));
  channels.handle('apiProxyDistributionGet', get('distribution'));
  channels.handle('apiProxyDistributionPost', send('distribution', 'POST'));
  channels.handle('apiProxyDistributionPut', send('distribution', 'PUT'));
  channels.handle('apiProxyTradeWalletGet', get('tradeWallet'));
  channels.handle('apiProxyCheckinGet', get('checkin'));
  channels.handle('apiProxyCheckinPost', send('checkin', 'POST'));
}
