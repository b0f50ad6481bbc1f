/*
 * Passes the update screens' requests on to `platformHost.shell` and turns a rejected check,
 * download or install into a plain answer that carries an error text. Downloading and installing
 * ask for the `autoUpdate` capability first and answer without touching the shell where it is
 * absent; a check goes to the shell regardless.
 */
import type { FailedUpdateCheck, UpdateEvent, UpdateInfo } from '@/common/bridge/updateApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { HostResult } from '@/common/results';
import { platformHost } from '../platformHost';

const log = createLog('UpdateService');

const canUpdate = () => platformHost.capabilities.autoUpdate;

/**
 * Made for `.catch`: it takes the wording first and returns the handler that logs the error and
 * answers for it.
 */
function failed(what: string, fallback: string) {
  return (error: unknown): HostResult => {
    log.error(`${what} failed:`, error);
    return { success: false, error: errorMessage(error, fallback) };
  };
}

/**
 * The fallback also keeps `checkForUpdate` from rejecting, since that awaits this call inside its
 * own `catch`.
 */
const getCurrentVersion = () => platformHost.shell.getCurrentVersion().catch(() => '1.0.0');

/** How the update screens reach the host. Nothing here rejects. */
export const updateService = {
  getCurrentVersion,

  /** Null where the edition doesn't update itself. */
  async checkForUpdate(): Promise<UpdateInfo | FailedUpdateCheck | null> {
    try {
      // Without `await` a rejection would leave the function past the `catch` below.
      return await platformHost.shell.checkForUpdates();
    } catch (error) {
      log.error('Check failed:', error);
      return {
        hasUpdate: false,
        currentVersion: await getCurrentVersion(),
        error: errorMessage(error, '未知错误'),
      };
    }
  },

  subscribeUpdateEvents: (listener: (event: UpdateEvent) => void) =>
    platformHost.shell.onUpdateEvent(listener),

  async downloadUpdate(options?: { silent: boolean }): Promise<HostResult> {
    if (!canUpdate()) return { success: false, error: '当前环境不支持自动更新' };
    return platformHost.shell.downloadUpdate(options).catch(failed('Download', '下载失败'));
  },

  async installUpdate(): Promise<HostResult> {
    if (!canUpdate()) return { success: false, error: '当前环境不支持自动安装' };
    return platformHost.shell.installUpdate().catch(failed('Install', '安装失败'));
  },
};
