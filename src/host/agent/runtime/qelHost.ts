import type { ChildProcess } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { QelStartParams, QelState } from '@/common/agent/records';
import { qelConfigFingerprint } from '@/common/agent/startParams';
import { untilAborted, withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { createListeners } from '@/common/listeners';
import { hideSecret } from '@/common/redact';
import { profileFolder, type RuntimePaths } from './home';
import type { BundledPlugin } from './patch';
import { prepareStart } from './prepareStart';
import { hasExited, spawnGroup, terminate, untilExit } from './processes';
import type { ReadyLine } from './readyLine';
import { createRuntimeLog } from './runtimeLog';
import { type QelPidFile, reclaimStalePid } from './staleRuntime';
import { StartFailure } from './startFailure';
import { watchStart } from './watchStart';

export interface QelHostOptions {
  /** Asked for at each start: an update puts another release there. */
  resolvePaths(): Promise<RuntimePaths | undefined>;
  readBundledPlugins(paths: RuntimePaths): Promise<BundledPlugin[]>;
  homeDir: string;
  workspaceDir: string;
  logFile: string;
  parentEnv: NodeJS.ProcessEnv;
  /** The address under which the studio's window shows the runtime's page. */
  publicUrl(): string;
  /** Brings the skills and experts up to date that the release's own plugins read. It says itself when it fails. */
  syncContent?(): Promise<unknown>;
  onSpawned?(child: ChildProcess): void;
  readyTimeoutMs?: number;
  stopGraceMs?: number;
}

const stopped = {
  phase: 'stopped',
  url: null,
  port: null,
  incompatiblePlugins: [],
  configFingerprint: null,
} satisfies Partial<QelState>;

/** How long a start waits for new skills. */
const longestSyncMs = 8000;
const syncEveryMs = 30 * 60_000;

/** Starts, watches and ends the agent runtime. There is one, and at most one runtime. */
export function createQelHost(options: QelHostOptions) {
  const { homeDir, workspaceDir, parentEnv, syncContent, stopGraceMs = 4000 } = options;
  const { readyTimeoutMs = process.platform === 'win32' ? 120_000 : 45_000 } = options;
  const log = createRuntimeLog(options.logFile);
  const pidFile = join(homeDir, 'qel.pid');
  const listeners = createListeners<[state: QelState]>();
  let state: QelState = {
    ...stopped,
    error: null,
    runtimeVersion: null,
    devUi: parentEnv.TAVREL_QEL_DEV_UI === '1',
  };
  let child: ChildProcess | undefined;
  let ready: ReadyLine | undefined;
  let syncTimer: NodeJS.Timeout | undefined;
  let starting: { promise: Promise<QelState>; cancel: AbortController } | undefined;
  let stopping: Promise<QelState> | undefined;
  /** Each calls off the starts that were asked for before. */
  let stops = 0;
  /** Work on the runtime's files. */
  let upkeep: Promise<unknown> = Promise.resolve();

  /** The runtime of a host that was killed would go on writing into the home. */
  const reclaimed = reclaimStalePid(pidFile, text => log.log('qel', text), stopGraceMs).catch(error =>
    log.log('qel', `[warn] 残留进程未能回收：${errorMessage(error)}`),
  );

  const copy = (): QelState => ({ ...state, incompatiblePlugins: [...state.incompatiblePlugins] });

  function setState(changes: Partial<QelState>): QelState {
    state = { ...state, ...changes };
    listeners.call(copy());
    return copy();
  }

  const fail = (message: string, incompatiblePlugins: QelState['incompatiblePlugins'] = []) =>
    setState({ ...stopped, phase: 'failed', error: log.redact(message), incompatiblePlugins });

  function forget(): void {
    child = undefined;
    ready = undefined;
    clearInterval(syncTimer);
    try {
      rmSync(pidFile, { force: true });
    } catch (error) {
      log.log('host', `[warn] PID 文件未能删除：${errorMessage(error)}`);
    }
  }

  async function endRuntime(): Promise<void> {
    const running = child;
    if (!running) return;
    const { pid } = running;
    if (pid !== undefined && !hasExited(running)) {
      const exit = untilExit(running).then(() => true);
      const within = (ms: number) => Promise.race([exit, sleep(ms, false, { ref: false })]);
      // A program without a console hears of nothing else there.
      if (process.platform === 'win32' && running.connected) running.send({ type: 'shutdown' }, () => {});
      terminate(pid);
      if (!(await within(stopGraceMs))) {
        log.log('host', `优雅退出超时（${stopGraceMs}ms），升级为强制终止`);
        terminate(pid, { isForced: true });
        await within(2000);
      }
    }
    forget();
  }

  function launch(paths: RuntimePaths, env: Record<string, string>, patchPath: string): ChildProcess {
    const { nodeBin, qelEntry } = paths;
    const args = [qelEntry, 'web', '--patch', patchPath, '--host', '127.0.0.1', '--port', '0', '--no-open'];
    const launched = spawnGroup(nodeBin, args, {
      cwd: workspaceDir,
      env,
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    });
    child = launched;
    const { pid } = launched;
    // At once: should the host be killed now, the next one finds it.
    if (pid !== undefined)
      writeFileSync(pidFile, JSON.stringify({ pid, nodeBin, qelEntry } satisfies QelPidFile));
    log.log('host', `已 spawn harness，pid=${pid ?? '未知'}`);
    options.onSpawned?.(launched);
    return launched;
  }

  /** A runtime that has died isn't ready, and another start helps. */
  function watchExit(running: ChildProcess): void {
    running.once('exit', code => {
      if (child !== running || stopping) return;
      forget();
      const tell = () => fail(`TavrelAgent 进程退出（码 ${code}）\n${log.recent().slice(-20).join('\n')}`);
      const told = tell().error;
      // The runtime's last words may still be on their way.
      running.once('close', () => state.phase === 'failed' && state.error === told && tell());
    });
  }

  /** Before the launch, as far as that doesn't take too long. */
  async function refreshContent(signal: AbortSignal): Promise<void> {
    try {
      await withTimeout(
        untilAborted(signal, Promise.resolve(syncContent?.())),
        longestSyncMs,
        '技能同步超时',
      );
    } catch (error) {
      if (!signal.aborted) log.log('qel', `[warn] 启动前准备失败，继续启动：${errorMessage(error)}`);
    }
  }

  async function run(params: QelStartParams, signal: AbortSignal): Promise<QelState> {
    log.hide(params.apiKey);
    hideSecret(params.apiKey);
    log.reopen();
    setState({ ...stopped, phase: 'starting', error: null, runtimeVersion: null });
    try {
      await reclaimed;
      const paths = await options.resolvePaths();
      if (!paths) throw new StartFailure('TavrelAgent 运行时还没有安装');
      const configFingerprint = await qelConfigFingerprint(params);
      setState({ runtimeVersion: paths.version, configFingerprint });
      const plugins = await options.readBundledPlugins(paths);
      const { env, patchPath } = await prepareStart({
        params,
        configFingerprint,
        paths,
        plugins,
        homeDir,
        workspaceDir,
        parentEnv,
        log,
        signal,
      });
      // Only plugins read the content.
      const readsContent = plugins.length > 0;
      if (readsContent) await refreshContent(signal);
      signal.throwIfAborted();

      const launched = launch(paths, env, patchPath);
      const profileDir = profileFolder(homeDir);
      const { line, incompatiblePlugins } = await watchStart(launched, {
        plugins,
        profileDir,
        readyTimeoutMs,
        log,
        signal,
      });
      signal.throwIfAborted();
      log.log('host', `就绪，端口 ${line.port}；不兼容插件 ${incompatiblePlugins.length} 个`);
      ready = line;
      watchExit(launched);
      if (readsContent) syncTimer = setInterval(refreshContent, syncEveryMs, signal).unref();
      return setState({ phase: 'ready', url: options.publicUrl(), port: line.port, incompatiblePlugins });
    } catch (error) {
      await endRuntime();
      if (signal.aborted) return setState(stopped);
      return error instanceof StartFailure
        ? fail(error.message, error.plugins)
        : fail(`启动异常：${errorMessage(error)}`);
    }
  }

  async function stopNow(): Promise<QelState> {
    log.log('host', '收到停止请求');
    // A start that is still being prepared stops too.
    starting?.cancel.abort();
    await starting?.promise;
    await endRuntime();
    await log.close();
    return setState(stopped);
  }

  function stop(): Promise<QelState> {
    stops++;
    stopping ??= stopNow().finally(() => {
      stopping = undefined;
    });
    return stopping;
  }

  /** Starts the runtime with checked parameters. Never fails: the state says how it went. */
  async function start(params: QelStartParams): Promise<QelState> {
    const seen = stops;
    await stopping;
    await upkeep;
    if (seen !== stops || state.phase === 'ready') return copy();
    if (!starting) {
      const cancel = new AbortController();
      const promise = run(params, cancel.signal).finally(() => {
        starting = undefined;
      });
      starting = { promise, cancel };
    }
    return starting.promise;
  }

  return {
    getState: copy,
    recentLogs: log.recent,
    appendHostLog: (text: string) => log.log('host', text),
    /** Where the runtime really serves its page, for the road that leads there. */
    readyLine: () => ready,
    onState: listeners.add,
    start,
    stop,
    restart(params: QelStartParams): Promise<QelState> {
      void stop();
      return start(params);
    },
    /** Stops the runtime for work on its files. Starts that come meanwhile wait until it is done. */
    whileStopped<Result>(work: () => Promise<Result>): Promise<Result> {
      const done = Promise.all([stop(), upkeep]).then(work);
      upkeep = done.catch(() => {});
      return done;
    },
  };
}

export type QelHost = ReturnType<typeof createQelHost>;
