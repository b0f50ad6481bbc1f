import type { CaptchaAnswer } from '@/common/bridge/gatewayApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { emitTokenUpdated } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { tokenRecoverer } from '@/platform/tokenRecoverer';
import { supplementEmail, syncUserToAdmin } from './adminSync';
import { refreshApiConfig } from './apiConfig';
import {
  fetchSystemToken,
  getStoredCookies,
  recoverTavrelSession,
  storeDesktopLogin,
} from './desktopSession';
import { autoProvisionInitialToken } from './keys/provisioning';
import { readLoginRecord, writeLoginRecord } from './loginRecord';
import { logout } from './logout';
import { describeLoginError, requestPasswordLogin } from './passwordLogin';
import type { AccountUser, LoginAnswer, LoginUser } from './records';
import { rememberedLogin } from './rememberedLogin';
import {
  bootstrapWebSession,
  finishDeletedWebAccount,
  revokeWebSessionKeepLocal,
  storeWebLogin,
} from './webSession';

const log = createLog('UserService');

/** Names the log line of a login that came with its user record. */
export type LoginSource = 'wechat-oauth' | 'wechat-mp-scan' | 'sms';

/** A promise that never settles: the page is about to reload, and nothing may follow. */
const untilReload = () => new Promise<never>(() => {});

/** Makes the answer of any login method the stored login. Fails when it can't be stored or the user turned back. */
async function persistLoginResult(
  loginUser: LoginUser,
  cookies: string,
): Promise<{ success: true; user: AccountUser }> {
  const { user, systemToken } =
    platformHost.kind === 'web'
      ? ((await storeWebLogin(loginUser)) ?? (await untilReload()))
      : await storeDesktopLogin(loginUser, cookies);
  tokenRecoverer.reset();
  refreshApiConfig();
  if (systemToken) emitTokenUpdated({ accountId: String(user.apiId), systemToken });
  void syncUserToAdmin(user);
  void autoProvisionInitialToken();
  return { success: true, user };
}

async function loginWithUserData(
  loginUser: LoginUser,
  cookies: string,
  source: LoginSource = 'wechat-oauth',
): Promise<LoginAnswer> {
  try {
    const { user } = await persistLoginResult(loginUser, cookies);
    return { success: true, message: '登录成功', user };
  } catch (error) {
    log.error(source, '落盘异常:', error);
    return { success: false, message: errorMessage(error, '登录处理失败') };
  }
}

async function login(username: string, password: string, captcha?: CaptchaAnswer): Promise<LoginAnswer> {
  const answer = await requestPasswordLogin(username, password, captcha);
  if (!answer.success) return answer;
  try {
    const { user } = await persistLoginResult(answer.user, answer.cookies);
    return { success: true, message: '登录成功', user };
  } catch (error) {
    log.error('登录错误:', error);
    return { success: false, message: describeLoginError(error) };
  }
}

/** The page's login: who it is, logging in and out, and renewing a rejected token. */
export const userService = {
  isAuthenticated: (): boolean => readLoginRecord() !== undefined,
  getCurrentUser: (): AccountUser | undefined => readLoginRecord()?.user,
  isAdmin(): boolean {
    const role = readLoginRecord()?.user.role;
    return role === 1 || role === 2;
  },
  /** Replaces the user of the stored login; does nothing when nobody is logged in. */
  updateUser(user: AccountUser): void {
    if (!readLoginRecord()) return;
    try {
      writeLoginRecord(user);
    } catch (error) {
      log.error('更新用户信息错误:', error);
    }
  },

  persistLoginResult,
  login,
  loginWithUserData,
  loginWithWeChatResult: (loginUser: LoginUser, cookies: string): Promise<LoginAnswer> =>
    loginWithUserData(loginUser, cookies),
  logout,

  fetchSystemToken,
  recoverTavrelSession,
  getStoredCookies,
  syncUserToAdmin,
  supplementEmail,
  ...rememberedLogin,

  bootstrapWebSession,
  revokeWebSessionKeepLocal,
  /** After the account was deleted or deactivated. */
  async finishDeletedAccount(): Promise<void> {
    if (platformHost.kind === 'web') await finishDeletedWebAccount();
    else await logout();
  },
};
