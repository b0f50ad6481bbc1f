/*
 * Registers the channels that act with an account's system token: reading the user, invite code
 * and rebates, and listing, creating, revealing and deleting API keys. Nearly all go through
 * `accountCall`, which returns the site's JSON envelope and turns failures into answers. Deletion
 * goes through `deleteKey` instead, which follows redirects and judges by status, so its handler
 * has to catch errors itself. Handlers that put a key id into a path check it with `isKeyId`
 * first.
 */
import { friendlyAccountError } from '@/common/accountSite/accountErrors';
import type { ChannelRegistry } from '../channels';
import { networkFailureText } from '../http/exchange';
import { requestWithRedirects } from '../http/requestWithRedirects';
import { accountCall, credentials } from './accountCall';
import { clientHeaders, type Gateway, userAgent } from './gateway';

/**
 * Passed as `timeoutMs` for the user check alone; the other calls here set no limit of their own.
 */
const userCheckMs = 15_000;

/** The model groups that a key opens when the page names none. */
const defaultGroups = '限时特价,default,优质gemini,逆向,纯AZ,官转gemini,官转';

/** Ids stand in paths: anything else could lead to another path than the key's. */
const isKeyId = (keyId: unknown) => /^[\w-]+$/.test(String(keyId));
const badKeyId = { success: false, message: '令牌编号无效' };

/** Deletes an API key. The site may move the path; its answer counts by status alone. */
async function deleteKey(gateway: Gateway, keyId: number | string, headers: Record<string, string>) {
  // This bypasses `accountCall`, so the JSON, user agent and client headers are set here by hand.
  // The caller's credentials are spread last and win over a header of the same name.
  const { response, tooManyRedirects } = await requestWithRedirects(
    gateway.addressOf(`/api/token/${keyId}/`).href,
    {
      method: 'DELETE',
      headers: {
        'Content-Type': 'application/json',
        Accept: 'application/json',
        'User-Agent': userAgent,
        ...clientHeaders(),
        ...headers,
      },
      maxRedirects: 3,
      // Counts the whole 3xx range as a redirect, not just the usual few codes.
      isRedirect: status => status >= 300 && status < 400,
      idleTimeout: gateway.idleTimeout,
    },
  );
  // Node types `statusCode` as optional; 0 falls outside 200 to 299 and so ends as a failure.
  const status = response.statusCode ?? 0;
  if (tooManyRedirects) {
    // The body is not going to be read, so the response is destroyed to let go of its connection.
    response.destroy();
    return { success: false, message: `HTTP ${status}: 重定向次数过多` };
  }
  const chunks: Buffer[] = [];
  // Chunks are joined before decoding, since a multi-byte character may be split between two of
  // them. Reading to the end also drains the response on success, where the text goes unused.
  for await (const chunk of response) chunks.push(chunk as Buffer);
  const text = Buffer.concat(chunks).toString('utf8');
  if (status >= 200 && status < 300) return { success: true, message: '删除成功' };
  return { success: false, message: text ? `HTTP ${status}: ${text}` : `HTTP ${status}` };
}

/** The calls that the system token opens: the user, the API keys, the invite code and its rebates. */
export function registerGatewayAccountProxyHandlers(channels: ChannelRegistry, gateway: Gateway): void {
  channels.handle('apiProxyGetUserSelfWithToken', (accountId, systemToken) =>
    accountCall(gateway, {
      method: 'GET',
      path: '/api/user/self',
      headers: credentials.bearer(accountId, systemToken),
      fallback: '获取用户信息代理失败',
      keepRaw: true,
      timeoutMs: userCheckMs,
    }),
  );

  channels.handle('apiProxyGetUserAff', (accountId, systemToken) =>
    accountCall(gateway, {
      method: 'GET',
      path: '/api/user/aff',
      headers: credentials.bearer(accountId, systemToken),
      fallback: '获取邀请码代理失败',
      keepRaw: true,
    }),
  );

  channels.handle('apiProxyGetInviteRebateSummary', (accountId, systemToken) =>
    accountCall(gateway, {
      method: 'GET',
      path: '/api/user/invite_rebate/summary',
      headers: {
        ...credentials.bearer(accountId, systemToken),
        'Accept-Language': 'zh-CN,zh;q=0.9,en;q=0.8',
      },
      fallback: '获取邀请返佣概览代理失败',
      keepRaw: true,
    }),
  );

  // Asks for a single page of up to 100 keys; no later page is fetched. The token is sent bare
  // here, without the `Bearer` prefix.
  channels.handle('apiProxyGetTokenList', (accountId, systemToken) =>
    accountCall(gateway, {
      method: 'GET',
      path: '/api/token/?p=0&size=100',
      headers: credentials.bare(accountId, systemToken),
      fallback: '获取令牌列表代理失败',
    }),
  );

  // `||` makes an empty group string fall back to `defaultGroups`, just as a missing one does.
  channels.handle('apiProxyCreateToken', (accountId, systemToken, name, groups) =>
    accountCall(gateway, {
      method: 'POST',
      path: '/api/token/',
      headers: credentials.bare(accountId, systemToken),
      body: {
        name,
        remain_quota: -1,
        expired_time: -1,
        unlimited_quota: true,
        model_limits_enabled: false,
        model_limits: '',
        allow_ips: '',
        group: groups || defaultGroups,
      },
      fallback: '创建令牌代理失败',
    }),
  );

  channels.handle('apiProxyGetTokenKey', async (accountId, systemToken, keyId) => {
    // An id of `12` gives `/api/token/12/key`; `12/../x` is refused, because slashes and dots do
    // not match.
    if (!isKeyId(keyId)) return badKeyId;
    // The reader adds the HTTP status so that the page can tell outcomes apart, and replaces the
    // body of a 429 with a fixed text. It does not run when the request itself fails; that answer
    // has `__status` 0 and no `status`.
    return accountCall(
      gateway,
      {
        method: 'POST',
        path: `/api/token/${keyId}/key`,
        headers: credentials.bearer(accountId, systemToken),
        fallback: '获取令牌 key 代理失败',
        keepRaw: true,
      },
      ({ statusCode: status }, answer) =>
        status === 429
          ? { success: false, status, message: '操作过于频繁，20 分钟内最多 20 次，请稍后再试' }
          : { ...answer, status },
    );
  });

  channels.handle('apiProxyDeleteToken', async (accountId, systemToken, keyId) => {
    if (!isKeyId(keyId)) return badKeyId;
    try {
      // The `await` matters: without it a rejected deletion would leave this function past the
      // `catch` and reach the channel as an error.
      return await deleteKey(gateway, keyId, credentials.bare(accountId, systemToken));
    } catch (error) {
      return { success: false, message: friendlyAccountError(networkFailureText(error, '删除令牌代理失败')) };
    }
  });
}
