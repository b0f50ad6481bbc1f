/*
 * Logs in through WeChat's authorisation page in four steps, each fed by the one before: the site
 * issues a state and a cookie, then the address of the page for that state; the window yields a
 * code; the site exchanges code and state for a user. The cookie from the first step goes with
 * both later requests, because the site has to recognise the session for which it issued the
 * state. Any step that fails ends the login with its own message.
 */
import { answering, messageOf, refuse } from '@/common/accountSite/answers';
import { isUsableUserRecord } from '@/common/gatewayUser';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { ChannelRegistry } from '../../channels';
import type { Desktop } from '../../services';
import { cookieHeaderFromSetCookie, mergeCookieHeader } from '../cookies';
import type { Gateway } from '../gateway';
import { openWechatAuthWindow } from './wechatAuthWindow';

const log = createLog('WeChatOAuth');

/**
 * Tried from top to bottom, and the first match wins. The patterns aren't anchored, so a name is
 * found inside a longer text.
 */
const siteErrors: readonly [RegExp, string][] = [
  [/OAuthStateInvalid/, 'OAuth 校验失败，请重试'],
  [/OAuthInvalidCode|OAuthTokenFailed/, '微信授权失败，请重新扫码'],
  [/UserRegisterDisabled/, '当前未开放注册，请联系管理员'],
  [/OAuthNotEnabled/, '微信登录未开启，请联系管理员'],
];

export function wechatOAuthErrorText(text: string): string {
  // `err: OAuthInvalidCode` matches the second entry. An unknown text is shown unchanged, and `||`
  // rather than `??` lets an empty one fall through to the general message.
  return siteErrors.find(([pattern]) => pattern.test(text))?.[1] ?? (text || '微信登录失败');
}

/**
 * Undefined stands for any answer that isn't a success with a string in `data`, so callers compare
 * with undefined.
 */
const textData = (answer: unknown) =>
  isRecord(answer) && answer.success === true && typeof answer.data === 'string' ? answer.data : undefined;

/** Login by authorising the studio on WeChat's own page, in a window that has no access to the host. */
export function registerWechatOAuthHandler(
  channels: ChannelRegistry,
  { gatewayJsonRequest, addressOf }: Pick<Gateway, 'gatewayJsonRequest' | 'addressOf'>,
  desktop: Pick<Desktop, 'openGuestWindow'>,
): void {
  channels.handle('wechatOAuthLogin', () =>
    answering(log, 'handler 异常:', async () => {
      const stateAnswer = await gatewayJsonRequest({ path: '/api/oauth/state', method: 'GET', retries: 2 });
      const state = textData(stateAnswer.body);
      if (state === undefined) return refuse('获取登录凭证失败，请检查网络');
      const cookieHeader = cookieHeaderFromSetCookie(stateAnswer.setCookie);
      if (!cookieHeader) return refuse('获取登录凭证失败（cookie 为空）');

      const { body: pageAnswer } = await gatewayJsonRequest({
        path: `/api/oauth/wechat_oauth/url?state=${encodeURIComponent(state)}`,
        method: 'GET',
        cookieHeader,
        retries: 2,
      });
      const address = textData(pageAnswer);
      if (address === undefined) return refuse('获取微信授权链接失败');

      // Waits for as long as the user takes. Refusals, failed loads and closing arrive as values,
      // not as exceptions.
      const authorization = await openWechatAuthWindow(desktop, {
        address,
        callback: addressOf('/oauth/wechat_oauth').href,
        expectedState: state,
      });
      // Closing the window isn't an error: the answer has no message, and `cancelled` lets the
      // page tell the two apart.
      if ('cancelled' in authorization) return { success: false, cancelled: true };
      if ('error' in authorization) return refuse(authorization.error);

      const query = new URLSearchParams({ code: authorization.code, state: authorization.state });
      // Unlike the two reads above, this one asks for no retries: an authorisation code is good
      // for a single exchange.
      const { body: answer, setCookie } = await gatewayJsonRequest({
        path: `/api/oauth/wechat_oauth?${query}`,
        method: 'GET',
        cookieHeader,
      });
      if (!isRecord(answer)) return refuse('微信登录失败：响应格式错误');
      if (answer.success !== true) return refuse(wechatOAuthErrorText(messageOf(answer)));
      const { data } = answer;
      // The site has bound the WeChat account to a session that was already logged in. That yields
      // no user to log in with, so it is refused with a text of its own, ahead of the check for a
      // missing user.
      if (isRecord(data) && data.action === 'bind') {
        return refuse('当前会话已是登录态，已绑定微信账号（请重新登录）');
      }
      if (!isUsableUserRecord(data)) return refuse('微信登录失败：用户数据缺失');
      // The cookies of the first step are kept and joined with those set by the exchange.
      return { success: true, data, cookies: mergeCookieHeader(cookieHeader, setCookie) };
    }),
  );
}
