import type { UpdateEvent, UpdateInfo } from '@/common/bridge/updateApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { Application } from '../application';
import type { ChannelRegistry } from '../channels';
import { isPackaged } from '../folders';
import { mainLog } from '../mainLog';
import type { HostServices } from '../services';
import { openFeed } from './feed';
import { checkLastInstall, type InstallMode, recordInstallAttempt } from './installHistory';
import { createPendingUpdateStore } from './pendingUpdate';
import { openReleases, relaunchExitCode } from './releases';
import { askReleaseService } from './updateCheck';
import { describeUpdateFailure } from './updateErrors';
import { createUpdateLog, updateLogPath } from './updateLog';
import { createUpdater } from './updater';

const log = createLog('Update');

const notPackaged = '开发版或未打包的版本不能自动下载更新，请用安装版验证，或通过「腾讯云下载」手动安装。';

function summaryOf(event: UpdateEvent): string {
  if ('version' in event) return `${event.type} ${event.version}`;
  if ('percent' in event) return `${event.type} ${event.percent}%`;
  return 'message' in event ? `${event.type} ${event.message}` : event.type;
}

export function registerUpdateHandlers(
  channels: ChannelRegistry,
  { paths: { userData }, version: runningVersion, installation, adminApi, tellPages }: HostServices,
  application: Pick<Application, 'onQuit' | 'saveAndQuit'>,
): void {
  const releases = openReleases(userData);
  const pending = createPendingUpdateStore(userData);
  const updateLog = createUpdateLog(userData);
  const history = { pending, runningVersion, releasesFolder: releases.folder, updateLog };
  const updater = createUpdater({ releases, runningVersion, send, updateLog });
  let lastCheck: UpdateInfo | undefined;
  let installsAtQuit = false;
  let hasInstalled = false;

  function send(event: UpdateEvent) {
    updateLog('event', summaryOf(event));
    if (event.type !== 'download-progress') mainLog('info', 'update', summaryOf(event));
    if (event.type === 'downloaded') pending.write(event.version, Date.now());
    tellPages('onUpdateEvent', event);
  }

  async function check() {
    log.info('Checking updates, current version:', runningVersion);
    lastCheck = await askReleaseService(adminApi, runningVersion);
    return lastCheck;
  }

  /** From the next start on, the launcher runs that version. */
  function install(version: string, mode: InstallMode) {
    if (hasInstalled) return;
    recordInstallAttempt(mode, history);
    releases.pointAt(version, runningVersion);
    hasInstalled = true;
  }

  checkLastInstall(history);
  application.onQuit(async () => {
    const version = updater.downloaded();
    if (version && installsAtQuit) install(version, 'quit');
  });

  channels.handle('getCurrentVersion', () => runningVersion);
  channels.handle('getModuleVersion', () => ({ version: runningVersion, appVersion: runningVersion }));
  channels.handle('quit', application.saveAndQuit);
  channels.handle('checkForUpdates', () =>
    check().catch(error => {
      log.warn('Check failed:', error);
      return { hasUpdate: false as const, currentVersion: runningVersion, error: errorMessage(error) };
    }),
  );
  channels.handle('getUpdateStatus', () => ({
    updateAvailable: lastCheck?.hasUpdate ?? false,
    downloadedUpdate: false,
    currentVersion: runningVersion,
    updateInfo: lastCheck
      ? {
          version: lastCheck.version,
          releaseDate: lastCheck.releaseDate,
          releaseNotes: lastCheck.releaseNotes,
        }
      : null,
  }));
  channels.handle('downloadUpdate', async options => {
    if (!isPackaged) return { success: false, error: notPackaged };
    try {
      // A release can come out, or become binding, after a check that found none.
      const isKnown = lastCheck?.hasUpdate && lastCheck.currentVersion === runningVersion;
      const { hasUpdate, feedBaseUrl } = isKnown && lastCheck ? lastCheck : await check();
      if (!hasUpdate || !feedBaseUrl) return { success: false, error: '无可用更新或未配置发布源' };
      void updater.download(openFeed(feedBaseUrl, installation.adminSite));
      installsAtQuit = options?.silent === true;
      return { success: true, message: '已开始后台下载更新' };
    } catch (error) {
      return { success: false, error: describeUpdateFailure(error, '启动更新失败') };
    }
  });
  channels.handle('installUpdate', () => {
    const version = updater.downloaded();
    if (!version) return { success: false, error: '更新包尚未下载完成，请稍后再试' };
    try {
      install(version, 'restart');
    } catch (error) {
      return { success: false, error: describeUpdateFailure(error, '安装更新失败') };
    }
    process.exitCode = relaunchExitCode;
    // The answer leaves first.
    setImmediate(application.saveAndQuit);
    return { success: true };
  });
  channels.handle('readPendingUpdate', () => {
    const record = pending.read();
    return record && { ...record, logPath: updateLogPath(userData) };
  });
  channels.handle('clearPendingUpdate', () => {
    pending.clear();
    return { success: true };
  });
  log.info('Update handlers registered');
}
