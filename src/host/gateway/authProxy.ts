/*
 * Registers password login and the calls that follow it. Login turns the site's `Set-Cookie` lines
 * into one cookie header and hands it to the page, which passes it back to read the user or obtain
 * a system token. Revoking that token needs the token itself, not the cookies.
 */
import type { ChannelRegistry } from '../channels';
import { accountCall, credentials } from './accountCall';
import { cookieHeaderFromSetCookie } from './cookies';
import type { Gateway } from './gateway';

/** Password login, and the calls that the session cookies of a login open. */
export function registerGatewayAuthProxyHandlers(channels: ChannelRegistry, gateway: Gateway): void {
  // The `Accept` given here replaces the JSON-only default, because `envelopeCall` spreads a
  // call's headers last.
  channels.handle('apiProxyLogin', (username, password) =>
    accountCall(
      gateway,
      {
        method: 'POST',
        path: '/api/user/login?turnstile=',
        headers: { Accept: 'application/json, text/plain, */*' },
        body: { username, password, captcha_token: '' },
        fallback: '登录代理失败',
      },
      ({ setCookie }, answer) => {
        const cookies = cookieHeaderFromSetCookie(setCookie);
        // Cookies are added only to a successful login that set some; otherwise the site's answer
        // passes through unchanged.
        return answer.success === true && cookies ? { ...answer, cookies } : answer;
      },
    ),
  );

  channels.handle('apiProxyGetUserSelf', (accountId, cookieHeader) =>
    accountCall(gateway, {
      method: 'GET',
      path: '/api/user/self',
      headers: credentials.cookie(accountId, cookieHeader),
      fallback: '获取用户信息代理失败',
    }),
  );

  channels.handle('apiProxyGetUserToken', (accountId, cookieHeader) =>
    accountCall(gateway, {
      method: 'GET',
      path: '/api/user/token?name=desktop',
      headers: credentials.cookie(accountId, cookieHeader),
      fallback: '获取系统令牌代理失败',
    }),
  );

  channels.handle('apiProxyRevokeUserToken', (accountId, systemToken) =>
    accountCall(gateway, {
      method: 'DELETE',
      path: '/api/user/token',
      headers: credentials.bare(accountId, systemToken),
      fallback: '撕票代理失败',
    }),
  );
}
