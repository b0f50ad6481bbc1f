import { TimeoutError, wait, withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { keysOf } from '@/common/keysOf';
import { createLog } from '@/common/log';
import {
  credentialNames,
  readJsonSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import { chooseDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { apiFetch } from '@/platform/apiFetch';
import { readCredential } from '@/platform/credentials';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { tokenRecoverer } from '@/platform/tokenRecoverer';
import { refreshApiConfig } from './apiConfig';
import { useAuthState } from './authState';
import { forgetSession } from './desktopSession';
import { neighbours } from './neighbours';
import { keepLogin, nameLosses } from './webSession';

const log = createLog('UserService');

export interface LogoutAnswer {
  success: boolean;
  message: string;
}

/** The sentence that tells what logging out now would lose. */
export function describeUnsyncedLogoutLoss(uploads: number, projects: number, records: number): string {
  const others = records > 0 ? `；另有 ${records} 条资料未同步，再次登录本浏览器后会继续同步` : '';
  if (uploads > 0 && projects > 0) {
    return `还有 ${uploads} 个素材未上传、${projects} 个项目的修改未同步到云端，退出后这些内容将丢失（素材需再次登录本浏览器才能继续上传）${others}。仍要退出？`;
  }
  if (uploads > 0) {
    return `还有 ${uploads} 个素材未上传完成，退出后需再次登录本浏览器才能继续上传${others}。仍要退出？`;
  }
  if (projects > 0) {
    return `还有 ${projects} 个项目的修改未同步到云端，退出后这些内容将丢失${others}。仍要退出？`;
  }
  return `还有 ${records} 条资料未同步到云端，需再次登录本浏览器才会继续同步。仍要退出？`;
}

interface Pending {
  uploads: number;
  records: number;
  projects: number;
  /** Those among the projects that no waiting helps. */
  inConflict: string[];
}

async function countPending(): Promise<Pending> {
  const [uploads, records] = await Promise.all([
    neighbours.countPendingUploads().catch(error => {
      log.warn('读取上传队列失败，按无待传素材处理', error);
      return 0;
    }),
    neighbours.countPendingRecords().catch(() => 0),
  ]);
  const projects = neighbours.countUnsyncedProjects();
  return { uploads, records, projects, inConflict: neighbours.namesInConflict() };
}

const isAnyLeft = ({ uploads, records, projects }: Pending) => uploads + records + projects > 0;

/** What may still get through by itself, or nothing. */
function describeWait({ uploads, records, projects, inConflict }: Pending): string {
  const syncing = projects - inConflict.length;
  if (uploads > 0) return `正在上传剩余 ${uploads} 个素材，请稍候…`;
  if (syncing > 0) return `正在同步 ${syncing} 个项目，请稍候…`;
  return records > 0 ? `正在同步 ${records} 条资料，请稍候…` : '';
}

/** Gives uploads, records and projects 15 s to get through, and says all the while what it waits for. */
async function waitForPending(): Promise<Pending> {
  let pending = await countPending();
  if (pending.projects > 0) void neighbours.uploadWaitingProjects();
  const deadline = Date.now() + 15_000;
  for (let text = describeWait(pending); text && Date.now() < deadline; text = describeWait(pending)) {
    toast.info(text, 2000);
    await wait(500);
    pending = await countPending();
  }
  return pending;
}

/** Asks before anything is left behind that can't be fetched again elsewhere. */
async function userAcceptsLoss(pending: Pending): Promise<boolean> {
  const { uploads, records, projects, inConflict } = pending;
  const { projects: _, ...here } = await neighbours.countAccountData();
  // Who logs out each day isn't asked each time about what he has chosen to keep here.
  const accepted = readJsonSetting<Record<string, unknown>>(settingsKeys.leftInBrowser, isRecord, {});
  const isMore = keysOf(here).some(kind => !(here[kind] <= Number(accepted[kind] ?? 0)));
  const isWaiting = isAnyLeft(pending);
  if (isWaiting || isMore) {
    const left = nameLosses(here);
    const remedies = [
      ...(inConflict.length > 0 ? [`打开「${inConflict.join('」「')}」处理冲突`] : []),
      ...(describeWait(pending) ? ['检查网络'] : []),
    ];
    const question = isWaiting
      ? `${describeUnsyncedLogoutLoss(uploads, projects, records)}想先同步完，请点「取消」并${remedies.join('、')}，稍后再退出。`
      : '仍要退出？';
    const answer = await chooseDialog({
      title: uploads > 0 ? '素材还没上传完' : isWaiting ? '有修改未同步到云端' : '有内容只存在这台浏览器',
      message: left ? `${left}只存在这台浏览器，退出后只有在这里重新登录才能看到。${question}` : question,
      confirmLabel: '仍要退出',
      cancelLabel: '取消',
    });
    if (answer !== 'confirm') return false;
  }
  // Results and media that wait to be saved are worth a question each time.
  writeJsonSetting(settingsKeys.leftInBrowser, { ...here, outbox: 0, failedMedia: 0 });
  return true;
}

async function endServerSession(): Promise<boolean> {
  for (let attempt = 0; attempt < 2; attempt++) {
    try {
      const response = await apiFetch('/api/session/logout', { method: 'POST' }, 8000);
      if (response.ok || response.status === 401) return true;
    } catch {
      // Tried once more.
    }
  }
  return false;
}

/** Nothing is removed before the server session has ended. Answers why the logout stopped, if it did. */
async function leaveWebSession(): Promise<string | undefined> {
  if (!(await userAcceptsLoss(await waitForPending()))) return '已取消退出登录';
  await withTimeout(neighbours.flushAccountData(), 3000, 'flush').catch(() => {});
  if (!(await endServerSession())) {
    toast.error('退出登录未完成，请检查网络后重试');
    return '退出登录未完成，请检查网络后重试';
  }
  keepLogin.write(false);
  neighbours.clearAccountCaches();
  await neighbours.stopRecordSync().catch(error => log.warn('停止同步失败', errorMessage(error)));
  await neighbours.wipeAccountData().catch(error => log.error('登出清本机数据失败', error));
  return undefined;
}

async function revokeSystemToken(): Promise<void> {
  const accountId = readAccountId();
  const systemToken = readCredential(credentialNames.systemToken);
  if (!accountId || !systemToken) return;
  const outcome = await withTimeout(
    platformHost.auth.apiProxyRevokeUserToken(accountId, systemToken),
    2000,
    'timeout',
  ).then(
    answer => (answer.success ? 'revoked' : 'failed'),
    error => (error instanceof TimeoutError ? 'timeout' : 'failed'),
  );
  if (outcome !== 'revoked') log.warn('登出撕票未成功', outcome);
}

export async function logout(): Promise<LogoutAnswer> {
  const isDesktop = platformHost.kind !== 'web';
  try {
    const stopped = isDesktop ? undefined : await leaveWebSession();
    if (stopped) return { success: false, message: stopped };
    if (isDesktop) {
      // A recovery would log the user in again behind the logout. One that hangs finds nobody to renew later on.
      await withTimeout(tokenRecoverer.suspend(), 2000, 'suspend').catch(() => {});
      await revokeSystemToken();
    }
    await forgetSession();
    if (isDesktop) await platformHost.auth.clearAccountId?.();
    writeSetting(settingsKeys.autoLoginHeld, 'true');
    refreshApiConfig();
    useAuthState.getState().setAuth(false);
    return { success: true, message: '已退出登录' };
  } catch (error) {
    log.error('登出错误:', error);
    toast.error('退出登录失败，请重试');
    return { success: false, message: '退出登录失败' };
  }
}
