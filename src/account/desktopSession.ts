import { createSingleFlight } from '@/common/async';
import { removeSettings } from '@/common/belongings';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { GatewayEnvelope } from '@/common/results';
import { credentialNames, removeSetting, settingsKeys } from '@/common/settings';
import { readCredential, removeCredential, saveCredential } from '@/platform/credentials';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import type { RecoveryAnswer } from '@/platform/tokenRecoverer';
import { takeTurnsWithKeys } from './keys/takeTurns';
import { leaveAccount } from './leaveAccount';
import { toAccountUser, writeLoginRecord } from './loginRecord';
import { requestPasswordLogin } from './passwordLogin';
import type { AccountUser, LoginUser } from './records';
import { rememberedLogin } from './rememberedLogin';

const log = createLog('UserService');

/** What a login leaves in the credential store; none of it may outlive the login. */
const sessionCredentials = [
  credentialNames.cookies,
  credentialNames.systemToken,
  credentialNames.loginToken,
] as const;

/** The session cookies as one header. An earlier version stored them as a JSON text. */
export function getStoredCookies(): string {
  const stored = readCredential(credentialNames.cookies);
  if (!stored.startsWith('"')) return stored;
  try {
    const text: unknown = JSON.parse(stored);
    return typeof text === 'string' ? text : stored;
  } catch {
    return stored;
  }
}

/** Older sites answer a list of tokens in place of the token. */
function tokenIn(data: unknown): string | undefined {
  const first: unknown = Array.isArray(data) ? data[0] : data;
  const token = Array.isArray(data) && isRecord(first) ? first.token : first;
  return typeof token === 'string' && token ? token : undefined;
}

export async function fetchSystemToken(
  accountId: string,
  cookies: string,
): Promise<{ success: boolean; token?: string }> {
  try {
    const answer: GatewayEnvelope = await platformHost.auth.apiProxyGetUserToken(accountId, cookies);
    const token = answer.success ? tokenIn(answer.data) : undefined;
    if (token) return { success: true, token };
    if (answer.success && answer.data) log.warn('无法识别的令牌格式:', typeof answer.data);
    else log.warn('API 返回失败或没有 data:', answer.message ?? '');
  } catch (error) {
    log.warn('获取系统令牌错误:', error);
  }
  return { success: false };
}

/** Fetches the account's system token and stores it, unless the user has logged out or changed account meanwhile. */
async function renewSystemToken(accountId: string, cookies: string): Promise<string | undefined> {
  const { token } = await fetchSystemToken(accountId, cookies);
  if (!token || readAccountId() !== accountId) return undefined;
  await saveCredential(credentialNames.systemToken, token);
  return token;
}

/** Lets the host name the account in its reports, for as long as it runs. */
export async function tellHostAccount(accountId: string): Promise<void> {
  try {
    await platformHost.auth.setAccountId?.(accountId);
  } catch (error) {
    log.warn('主机未记住账号:', error);
  }
}

/**
 * The id goes first, so that whoever is fetching a token or a key stores nothing more; the record goes last, so that a
 * logout that the credential store refuses can be repeated, and no window takes the account's key for the next one's.
 */
export async function forgetSession(): Promise<void> {
  removeSetting(settingsKeys.accountId);
  await leaveAccount();
  await Promise.all(sessionCredentials.map(removeCredential));
  removeSettings('logout');
}

/**
 * Makes a login answer the stored login. What an earlier account left is replaced before anything is fetched, so that
 * no request can mix two accounts. A login without a system token stands; a recovery fetches it later.
 */
export async function storeDesktopLogin(
  loginUser: LoginUser,
  cookies: string,
): Promise<{ user: AccountUser; systemToken?: string }> {
  const accountId = String(loginUser.id);
  const user = toAccountUser(loginUser);
  try {
    if (readAccountId() !== accountId) await forgetSession();
    await takeTurnsWithKeys(accountId);
    writeLoginRecord(user);
    await Promise.all([
      removeCredential(credentialNames.systemToken),
      saveCredential(credentialNames.cookies, cookies),
      saveCredential(credentialNames.loginToken, loginUser.access_token),
    ]);
  } catch (error) {
    await forgetSession().catch(() => {});
    throw error;
  }
  await tellHostAccount(accountId);
  log.info('开始获取系统令牌, accountId:', accountId);
  let systemToken: string | undefined;
  try {
    systemToken = await renewSystemToken(accountId, cookies);
    log.info('系统令牌获取结果:', systemToken ? 'ok' : 'failed');
    if (systemToken) log.info('系统令牌已保存');
    else log.warn('系统令牌获取失败或为空');
  } catch (error) {
    log.warn('获取系统令牌异常:', error);
  }
  return { user, systemToken };
}

async function renewByCookies(accountId: string): Promise<string | undefined> {
  const cookies = getStoredCookies();
  return cookies ? renewSystemToken(accountId, cookies) : undefined;
}

async function recover(accountId: string): Promise<RecoveryAnswer> {
  const renewed = await renewByCookies(accountId);
  if (renewed) return { success: true, accountId, systemToken: renewed };

  const remembered = rememberedLogin.getRememberedCredentials();
  if (!remembered) return { success: false, message: '缺少可用于静默重登的账号密码' };
  const login = await requestPasswordLogin(remembered.username, remembered.password);
  if (!login.success) return login;
  // The remembered password may be another account's: the page must not change accounts behind the user's back.
  if (String(login.user.id) !== readAccountId()) {
    return { success: false, message: '记住的账号与当前登录的账号不同，请重新登录' };
  }
  const { systemToken } = await storeDesktopLogin(login.user, login.cookies);
  if (!systemToken) return { success: false, message: '重新登录后未获取到新的系统令牌' };
  return { success: true, accountId, systemToken };
}

const recoveries = createSingleFlight<string, RecoveryAnswer>();

/**
 * Silently replaces a system token that the site no longer accepts. Callers that come together share one recovery, and
 * one whose `rejectedToken` was replaced already gets the present token.
 */
export async function recoverTavrelSession(rejectedToken?: string): Promise<RecoveryAnswer> {
  const accountId = readAccountId();
  if (!accountId) return { success: false, message: '未登录，请先登录' };
  const present = readCredential(credentialNames.systemToken);
  if (rejectedToken && present && present !== rejectedToken) {
    return { success: true, accountId, systemToken: present };
  }
  try {
    return await recoveries.run(accountId, () => recover(accountId));
  } catch (error) {
    log.warn('静默重登失败:', error);
    return { success: false, message: errorMessage(error, '登录恢复失败') };
  }
}
