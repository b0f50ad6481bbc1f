/*
 * Runs one installation of the runtime at a time and answers whether a newer release exists.
 * `running` holds the abort controller of the current installation and doubles as the lock, while
 * `progress` holds its latest report. `install` hands the release request, the signal and the
 * host's hooks to `installRuntime`, whose reports come back through `report`. `probe` and
 * `checkUpdate` read the manifest without taking the lock, so they can be called during an
 * installation.
 */
import type { RuntimeInstallProgress } from '@/common/agent/records';
import type { QelAnswer, RuntimeUpdateCheck } from '@/common/bridge/qelApi';
import { errorMessage } from '@/common/errors';
import { compareVersions, isVersion } from '@/common/versions';
import { mainLog } from '../../mainLog';
import { readInstalledVersion } from '../releases';
import type { RuntimePaths } from '../runtime/home';
import type { QelHost } from '../runtime/qelHost';
import { installRuntime } from './installRuntime';
import { fetchRuntimeManifest, type ReleaseRequest } from './manifest';

interface InstallationsOptions {
  host: Pick<QelHost, 'getState' | 'whileStopped' | 'appendHostLog'>;
  userData: string;
  resolvePaths(): Promise<RuntimePaths | undefined>;
  describeRequest(): Promise<ReleaseRequest>;
  /** Null once an installation has ended. */
  onProgress(progress: RuntimeInstallProgress | null): void;
}

/** A page needs no more. */
const pushEveryMs = 200;

/** Installs releases of the runtime, one at a time. */
export function createInstallations(options: InstallationsOptions) {
  const { host, userData, resolvePaths, describeRequest, onProgress } = options;
  let running: AbortController | undefined;
  let progress: RuntimeInstallProgress | null = null;
  let pushedAt = 0;

  function report(next: RuntimeInstallProgress) {
    // A report goes out when the stage changes or 200 ms have passed since the last push: after a
    // push at 1000 ms, one of the same stage at 1150 is held back and one at 1200 goes. The first
    // report of an installation passes in any case, since `progress` is null then.
    const isNews = next.stage !== progress?.stage || Date.now() - pushedAt >= pushEveryMs;
    // Kept even when it isn't pushed, so `progress()` can be ahead of what `onProgress` was told.
    progress = next;
    if (!isNews) return;
    pushedAt = Date.now();
    onProgress(next);
  }

  async function install({ isForced = false } = {}): Promise<QelAnswer> {
    // A second call rejects, whereas failures of the installation itself come back as `ok: false`.
    // No `await` stands between this check and the assignment, so two calls can't both get past
    // it.
    if (running) throw new Error('已有运行时安装正在进行中，请等它完成后再试');
    const ending = new AbortController();
    running = ending;
    try {
      if (!isForced && (await resolvePaths())) return { ok: true };
      const answer = await installRuntime({
        ...(await describeRequest()),
        userData,
        signal: ending.signal,
        runningVersion() {
          const { phase, runtimeVersion } = host.getState();
          return phase === 'ready' || phase === 'starting' ? runtimeVersion : null;
        },
        whileStopped: host.whileStopped,
        log: host.appendHostLog,
        onProgress: report,
      });
      return answer.ok ? { ok: true } : answer;
    } catch (error) {
      return { ok: false, message: errorMessage(error) };
    } finally {
      // Cleared before `onProgress(null)`, so a listener that asks `isRunning()` at that moment
      // hears false.
      running = undefined;
      progress = null;
      onProgress(null);
    }
  }

  async function readManifest(): ReturnType<typeof fetchRuntimeManifest> {
    try {
      return await fetchRuntimeManifest(await describeRequest());
    } catch (error) {
      return { ok: false, message: errorMessage(error) };
    }
  }

  return {
    install,
    isRunning: () => running !== undefined,
    progress: () => progress,
    // This just signals; `isRunning()` stays true until `install` reaches its `finally`.
    cancel: () => running?.abort(),
    async probe(): Promise<QelAnswer<{ releaseVersion: string; totalBytes: number }>> {
      const found = await readManifest();
      if (!found.ok) return found;
      const { releaseVersion, totalBytes } = found.manifest;
      return { ok: true, releaseVersion, totalBytes };
    },
    async checkUpdate(): Promise<RuntimeUpdateCheck> {
      const paths = await resolvePaths();
      const installedVersion = paths?.version ?? null;
      const none = {
        ok: true as const,
        updateAvailable: false,
        installedVersion,
        latestVersion: null,
        totalBytes: 0,
      };
      // With nothing installed, or a `dev` runtime, the answer needs no manifest.
      if (!paths || installedVersion === 'dev') return none;
      const found = await readManifest();
      if (!found.ok) return found;
      const { releaseVersion, totalBytes } = found.manifest;
      // An update that waits for the next start is no update any more.
      const installed = (await readInstalledVersion(userData)) ?? paths.version;
      const isReadable = isVersion(installed) && isVersion(releaseVersion);
      if (!isReadable)
        mainLog(
          'warn',
          'qel',
          `运行时更新检查：版本号无法解析，本次不提示更新（已装 ${installed}，线上 ${releaseVersion}）`,
        );
      // An equal or older published version is no update, and `compareVersions` is reached only
      // when both versions parse.
      const updateAvailable = isReadable && compareVersions(releaseVersion, installed) > 0;
      return {
        ok: true,
        updateAvailable,
        installedVersion: installed,
        latestVersion: releaseVersion,
        totalBytes,
      };
    },
  };
}
