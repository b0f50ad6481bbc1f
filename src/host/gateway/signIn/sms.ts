/*
 * Serves three channels: sending a code by text message, logging in with it, and binding a number
 * to an account. Each handler first checks its input and refuses on the spot, so that malformed
 * numbers and codes cost no request; only then does it ask the site, inside `answering`. Sending
 * and logging in need no session, while binding sends the caller's cookie and account id along.
 */
import { friendlyAccountError } from '@/common/accountSite/accountErrors';
import { answering, messageOf, refuse } from '@/common/accountSite/answers';
import { isUsableUserRecord } from '@/common/gatewayUser';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { isMobileNumber, isSmsCode } from '@/common/phone';
import { isUsableText } from '@/common/texts';
import type { ChannelRegistry } from '../../channels';
import { credentials } from '../accountCall';
import { cookieHeaderFromSetCookie } from '../cookies';
import type { Gateway } from '../gateway';

const log = createLog('SmsLogin');

/**
 * Gives the refusal itself or undefined, so checks can be chained with `??`: the first one that
 * fails is the answer, and the phone comes before the code.
 */
export const phoneRefusal = (phone: unknown) =>
  isMobileNumber(phone) ? undefined : refuse('请输入正确的手机号');

export const codeRefusal = (code: unknown) => (isSmsCode(code) ? undefined : refuse('请输入 6 位验证码'));

/** Login with a code from a text message, and binding a number to the account that is logged in. */
export function registerSmsHandlers(
  channels: ChannelRegistry,
  { gatewayJsonRequest, gatewayRequest }: Pick<Gateway, 'gatewayJsonRequest' | 'gatewayRequest'>,
): void {
  channels.handle('smsSend', async phone => {
    const refusal = phoneRefusal(phone);
    if (refusal) return refusal;
    return answering(log, 'send handler error:', async () => {
      const { body } = await gatewayJsonRequest({
        path: '/api/user/sms/send?turnstile=',
        method: 'POST',
        body: { phone },
      });
      if (!isRecord(body)) return refuse('发送失败：响应格式错误');
      // Only a literal `true` counts as success; a 1 or the text "true" ends in the refusal below.
      if (body.success === true) return { success: true, message: messageOf(body) };
      return refuse(friendlyAccountError(messageOf(body, '验证码发送失败')));
    });
  });

  channels.handle('smsLogin', async (phone, code, affCode) => {
    const refusal = phoneRefusal(phone) ?? codeRefusal(code);
    if (refusal) return refusal;
    return answering(log, 'login handler error:', async () => {
      // The invitation code is always sent as a string: anything else, including a missing one,
      // becomes empty.
      const { body, setCookie } = await gatewayJsonRequest({
        path: '/api/user/sms/login?turnstile=',
        method: 'POST',
        body: { phone, code, aff_code: typeof affCode === 'string' ? affCode : '' },
      });
      if (!isRecord(body)) return refuse('登录失败：响应格式错误');
      if (body.success !== true) return refuse(messageOf(body, '登录失败'));
      // A success without a usable user is still refused, so a caller that sees `success: true`
      // can rely on `user`.
      if (!isUsableUserRecord(body.data)) return refuse('登录成功但用户数据缺失');
      return { success: true, user: body.data, cookies: cookieHeaderFromSetCookie(setCookie) };
    });
  });

  channels.handle('smsBind', async (phone, code, cookieHeader, accountId) => {
    const refusal = phoneRefusal(phone) ?? codeRefusal(code);
    if (refusal) return refusal;
    // Checked after phone and code, so a bad number is reported before a lost session. Blank text
    // doesn't count: a cookie of two spaces is refused here.
    if (!isUsableText(cookieHeader) || !isUsableText(accountId)) return refuse('登录状态已失效，请重新登录');
    return answering(log, 'bind handler error:', async () => {
      const { statusCode, body } = await gatewayRequest({
        path: '/api/user/sms/bind',
        method: 'POST',
        headers: { 'Content-Type': 'application/json', ...credentials.cookie(accountId, cookieHeader) },
        body: JSON.stringify({ phone, code }),
      });
      // This request reports its status, so it is judged before the body. If a 502 brings no
      // message of its own, `HTTP 502` is the text to fall back on.
      if (statusCode < 200 || statusCode > 299) {
        return refuse(friendlyAccountError(messageOf(body, `HTTP ${statusCode}`)));
      }
      if (!isRecord(body)) return refuse('绑定失败：响应格式错误');
      // With a 2xx status the site's own verdict is passed on, so a refused binding is also
      // answered from here, with the site's message.
      return { success: body.success === true, message: messageOf(body) };
    });
  });
}
