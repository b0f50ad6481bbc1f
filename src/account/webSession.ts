import { errorMessage } from '@/common/errors';
import { keysOf } from '@/common/keysOf';
import { createLog } from '@/common/log';
import { credentialNames, readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { chooseDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { zLayers } from '@/kit/zLayers';
import { apiFetch } from '@/platform/apiFetch';
import { removeCredential, saveCredential, serverManagedMarker } from '@/platform/credentials';
import { holdsDataOfOtherAccount, readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { syncUserToAdmin } from './adminSync';
import { readLoginRecord, removeLoginRecord, toAccountUser, writeLoginRecord } from './loginRecord';
import { type AccountDataCounts, neighbours } from './neighbours';
import type { AccountUser, LoginUser } from './records';

const log = createLog('UserService');

const switchBackText = '已保留原账号的数据，请重新登录原账号';

/** The user as the web back end's session names them. */
export interface SessionUser extends Omit<LoginUser, 'id' | 'access_token'> {
  apiId: number;
}

/** Entries that hold a secret in the desktop edition, and the marker here. */
const markedCredentials = [
  credentialNames.systemToken,
  credentialNames.gatewayKey,
  credentialNames.parloKey,
] as const;

async function writeWebLogin({ apiId, ...user }: SessionUser): Promise<AccountUser> {
  const stored = toAccountUser({ ...user, id: apiId });
  writeLoginRecord(stored);
  await Promise.all(markedCredentials.map(name => saveCredential(name, serverManagedMarker)));
  return stored;
}

export async function removeWebLogin(): Promise<void> {
  removeLoginRecord();
  await Promise.all(markedCredentials.map(removeCredential));
}

/** The login page's "保持登录" switch. */
export const keepLogin = {
  read: (): boolean => readSetting(settingsKeys.keepLogin) === 'true',
  write: (on: boolean): void => void writeSetting(settingsKeys.keepLogin, String(on)),
};

let tabAccount: number | undefined;

/**
 * A tab shows one account for its whole life. When it has shown another one than `apiId` it reloads, and the answer is
 * true: nothing of the new login may be taken over then.
 */
export function reloadForOtherAccount(apiId: number): boolean {
  tabAccount ??= apiId;
  if (tabAccount === apiId) return false;
  neighbours.reloadPage();
  return true;
}

const kindsOfLoss: Record<keyof AccountDataCounts, string> = {
  projects: ' 个未同步项目',
  outbox: ' 个生成结果还没存进项目',
  failedMedia: ' 个上传失败、只存在这台浏览器的素材',
  toolboxes: ' 个工具箱',
  songs: ' 首音乐作品',
  speeches: ' 条配音',
  avatars: ' 个数字人和口播视频',
  conversations: ' 个 AI 对话',
  others: ' 项草稿、自建配方、助手、模板、预设等',
};

/** The session has ended by itself: nobody has logged out, and what this tab stores is still its own account's. */
export const hasLostSession = (): boolean =>
  tabAccount !== undefined &&
  readLoginRecord() === undefined &&
  readSetting(settingsKeys.browserOwner) === String(tabAccount) &&
  readSetting(settingsKeys.autoLoginHeld) === null;

/**
 * Browser edition: what the browser keeps belongs to its account, so without a login nobody sees, opens or saves it. Only
 * a tab whose own session has ended goes on.
 */
export const isStranger = (user: AccountUser | undefined): boolean =>
  platformHost.kind === 'web' && !user && !hasLostSession();

/** Whether anybody but the tab's account has logged in or taken the browser over: then the tab reloads. */
export function showsOtherAccount(): boolean {
  const isOther = (id: string | number | null | undefined) =>
    Boolean(id) && reloadForOtherAccount(Number(id));
  if ([readAccountId(), readLoginRecord()?.user.apiId].some(isOther)) return true;
  // A tab that nobody has logged in to doesn't become the owner's.
  return tabAccount !== undefined && isOther(readSetting(settingsKeys.browserOwner));
}

/** What only this browser has, in words. An unknown count says "若干". */
export const nameLosses = (counts: Partial<AccountDataCounts>): string =>
  keysOf(kindsOfLoss)
    .flatMap(kind => ((counts[kind] ?? 0) === 0 ? [] : [(counts[kind] || '若干') + kindsOfLoss[kind]]))
    .join('、');

export async function confirmAccountSwitch(counts: AccountDataCounts): Promise<'clear' | 'keep'> {
  const answer = await chooseDialog({
    title: '上一个账号还有未同步的数据',
    message: `这台浏览器上还有上一个账号的 ${nameLosses(counts)}，换成新账号会把它们清掉。`,
    confirmLabel: '清除并继续',
    cancelLabel: '切回原账号',
    danger: true,
    // At the page's start the question comes while the loading screen still covers everything.
    zIndex: zLayers.BLOCKER + 10,
  });
  return answer === 'confirm' ? 'clear' : 'keep';
}

/** Ends the session of an account that the user didn't want after all; local data stays. */
export async function revokeWebSessionKeepLocal(): Promise<void> {
  await removeWebLogin();
  let outcome: string | number = '网络错误';
  try {
    const response = await apiFetch('/api/session/logout', { method: 'POST' }, 8000);
    if (response.ok || response.status === 401) return;
    outcome = response.status;
  } catch {
    // Logged below, like a refusal.
  }
  log.warn('切回原账号：注销新账号会话失败', outcome);
}

async function takeOverBrowser(apiId: number): Promise<'claimed' | 'kept' | 'reloading'> {
  const isOthers = holdsDataOfOtherAccount(String(apiId));
  if (isOthers) {
    const counts = await neighbours.countAccountData();
    const hasData = Object.values(counts).some(count => count !== 0);
    const choice = hasData ? await confirmAccountSwitch(counts) : 'clear';
    // Another tab may have had the answer first: the data here are then the new account's own.
    if (holdsDataOfOtherAccount(String(apiId))) {
      if (choice === 'keep') return 'kept';
      await neighbours.wipeAccountData({ switching: true });
    }
  }
  writeSetting(settingsKeys.browserOwner, String(apiId));
  if (!isOthers) return 'claimed';
  neighbours.reloadPage();
  return 'reloading';
}

/** A browser's local data belongs to one account: another one may take it over only when nothing would be lost unasked. */
export async function claimBrowserForAccount(apiId: number): Promise<'claimed' | 'kept' | 'reloading'> {
  try {
    const outcome = await takeOverBrowser(apiId);
    if (outcome === 'kept') {
      await revokeWebSessionKeepLocal();
      toast.info(switchBackText);
    }
    return outcome;
  } catch (error) {
    log.error('清理上一个账号的本机数据失败:', error);
    await removeWebLogin();
    throw new Error('清理上一个账号的本机数据失败，请刷新后重试');
  }
}

/** Answers nothing when the page reloads for its new account. */
export async function storeWebLogin({
  id,
  access_token,
  ...user
}: LoginUser): Promise<{ user: AccountUser; systemToken: string } | undefined> {
  const stored = await writeWebLogin({ ...user, apiId: id });
  const claim = await claimBrowserForAccount(id);
  if (claim === 'kept') throw new Error(switchBackText);
  if (claim === 'reloading' || reloadForOtherAccount(id)) return undefined;
  return { user: readLoginRecord()?.user ?? stored, systemToken: serverManagedMarker };
}

async function refusalOf(response: Response): Promise<string | undefined> {
  const body: unknown = await response.json().catch(() => undefined);
  const { code, message } = (body ?? {}) as { code?: unknown; message?: unknown };
  return code === 'WEB_ACCESS_DENIED' && typeof message === 'string' ? message : undefined;
}

async function adoptSession(user: SessionUser): Promise<boolean> {
  const fresh = Object.fromEntries(Object.entries(user).filter(([, value]) => value != null)) as SessionUser;
  const stored = readLoginRecord()?.user;
  const login = await writeWebLogin(stored?.apiId === fresh.apiId ? { ...stored, ...fresh } : fresh);
  if ((await claimBrowserForAccount(fresh.apiId)) !== 'claimed') return false;
  if (reloadForOtherAccount(fresh.apiId)) return false;
  void syncUserToAdmin(login);
  return true;
}

/** Adopts the session that the browser's cookies hold, if any. */
export async function bootstrapWebSession(): Promise<boolean> {
  try {
    const response = await apiFetch('/api/session/me', {}, 10_000);
    if (response.status === 401) {
      await removeWebLogin();
      const refusal = await refusalOf(response);
      if (refusal) toast.error(refusal);
      return false;
    }
    if (response.status !== 200) return false;
    const body = (await response.json()) as { data?: { user?: SessionUser } } | null;
    const user = body?.data?.user;
    return typeof user?.apiId === 'number' ? await adoptSession(user) : false;
  } catch (error) {
    log.warn('网页版会话引导失败', errorMessage(error));
    return false;
  }
}

/** After the account itself was deleted nothing of it may stay in the browser. */
export async function finishDeletedWebAccount(): Promise<void> {
  await removeWebLogin();
  keepLogin.write(false);
  await neighbours.stopRecordSync().catch(() => {});
  try {
    await neighbours.wipeAccountData({ switching: true, accountDeleted: true });
  } catch (error) {
    log.error('注销后清本机数据失败', error);
  }
  // A service that was still writing may have put the login back.
  await removeWebLogin();
  neighbours.clearAccountCaches();
  neighbours.reloadPage();
}
