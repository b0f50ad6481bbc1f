/*
 * Logs in with a name and password through the platform host and turns each outcome into a
 * PasswordLoginAnswer. Refusals by the site go through describeLoginRefusal and thrown errors
 * through describeLoginError, so callers get a text to show instead of an exception.
 */
import type { CaptchaAnswer } from '@/common/bridge/gatewayApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import type { LoginUser } from './records';
import { accountSiteName } from './site';

const log = createLog('UserService');

export type PasswordLoginAnswer =
  { success: true; user: LoginUser; cookies: string } | { success: false; message: string };

const failed = (reason: string, advice: string) => `❌ ${reason}\n\n${advice}`;

/** What the user reads for the site's refusal: which of the typed values to check, or whom to ask. */
export function describeLoginRefusal(message: string | undefined): string {
  if (!message) return failed('登录失败', '未知错误，请稍后重试');
  if (/账号不存在|用户不存在/.test(message)) {
    return failed('用户名不存在', `请检查用户名是否正确，或前往${accountSiteName}注册新账号`);
  }
  if (/密码错误|密码不正确/.test(message)) return failed('密码错误', '请检查密码是否正确');
  // This wording doesn't tell a wrong password from a ban, so the advice names both.
  if (/password is incorrect|user has been banned/i.test(message)) {
    return failed(
      '用户名或密码错误',
      `请检查用户名和密码是否正确。如确认无误，可能账号已被封禁，请联系${accountSiteName}客服。`,
    );
  }
  return failed('登录失败', message);
}

export function describeLoginError(error: unknown): string {
  const message = errorMessage(error);
  // Browsers word a failed fetch differently, hence two patterns.
  if (/Failed to fetch|NetworkError/.test(message)) {
    return failed('网络连接失败', `请检查网络连接，确保可以访问${accountSiteName}账号系统`);
  }
  return failed('登录失败', message);
}

/** Asks the account site; stores nothing. */
export async function requestPasswordLogin(
  username: string,
  password: string,
  captcha?: CaptchaAnswer,
): Promise<PasswordLoginAnswer> {
  try {
    const answer = await platformHost.auth.apiProxyLogin(username, password, captcha);
    // A success without user data counts as a refusal; if it has no message either, the user reads
    // the unknown-error text.
    if (answer.success && answer.data) {
      return { success: true, user: answer.data, cookies: answer.cookies ?? '' };
    }
    return { success: false, message: describeLoginRefusal(answer.message) };
  } catch (error) {
    log.error('登录错误:', error);
    return { success: false, message: describeLoginError(error) };
  }
}
