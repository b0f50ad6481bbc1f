import { type ChildProcess, spawn } from 'node:child_process';
import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { stringify } from 'yaml';
import type { QelStartParams, QelState } from '@/common/agent/records';
import { qelConfigFingerprint } from '@/common/agent/startParams';
import { errorMessage } from '@/common/errors';
import { hideSecret } from '@/common/redact';
import { isLegacyEntry, readyLineStart, runtimeNames } from '../runtimeTable';
import { buildChildEnv } from './childEnv';
import { checkComposedConfig, type DumpResult } from './composedConfig';
import {
  cleanCredentialArchive,
  ensureCommandShims,
  ensureMarketLink,
  ensurePackageLink,
  profileFolder,
  type RuntimePaths,
  shimFolder,
} from './home';
import { type BundledPlugin, buildAppPatch } from './patch';
import { runPluginPreflight } from './preflight';
import { type QelPidFile, reclaimStalePid, terminate, untilExit } from './processes';
import { type DeniedRow, findBreakingPlugin, parseDeniedRows, readDeniedRow } from './refusedPlugins';
import { createRuntimeLog, readLines } from './runtimeLog';

export interface ReadyLine {
  url: string;
  port: number;
  token: string | null;
}

/** The line in which the runtime tells where its page is; nothing for any other. */
export function parseReadyLine(line: string): ReadyLine | undefined {
  const text = line.trim();
  const [, address] = /^(\S+)(?: \(LAN: .*\))?$/.exec(text.slice(readyLineStart.length)) ?? [];
  if (!text.startsWith(readyLineStart) || !address || !URL.canParse(address)) return undefined;
  const url = new URL(address);
  const { protocol, hostname, port, pathname, hash, searchParams } = url;
  const keys = [...searchParams.keys()];
  const token = searchParams.get('token');
  const isOwn = protocol === 'http:' && hostname === '127.0.0.1' && port !== '' && pathname === '/' && !hash;
  const isPlain = keys.length === 0 || (keys.length === 1 && Boolean(token));
  return isOwn && isPlain ? { url: url.href, port: Number(port), token } : undefined;
}

export interface QelHostOptions {
  /** Asked for at each start: an update puts another release there. */
  resolvePaths(): Promise<RuntimePaths | undefined>;
  readBundledPlugins(paths: RuntimePaths): Promise<BundledPlugin[]>;
  homeDir: string;
  workspaceDir: string;
  logFile: string;
  parentEnv: NodeJS.ProcessEnv;
  /** The address under which the studio's window shows the runtime's page. */
  publicUrl(ready: ReadyLine): string;
  /** Right before the launch. */
  beforeSpawn?(paths: RuntimePaths): Promise<void>;
  syncSkills?(): Promise<{ changed: boolean; reason?: string }>;
  onSpawned?(child: ChildProcess): void;
  readyTimeoutMs?: number;
  stopGraceMs?: number;
  skillsEveryMs?: number;
}

const stopped: QelState = {
  phase: 'stopped',
  url: null,
  port: null,
  error: null,
  runtimeVersion: null,
  incompatiblePlugins: [],
  configFingerprint: null,
  devUi: false,
};

const preflightTimeoutMs = 8000;
const dumpTimeoutMs = 30_000;
const tailLines = 20;

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );

/** A start that was called off. */
class Cancelled extends Error {}

/** Starts, watches and ends the agent runtime. There is one, and at most one runtime. */
export function createQelHost(options: QelHostOptions) {
  const { homeDir, workspaceDir, parentEnv, publicUrl, beforeSpawn, syncSkills, onSpawned } = options;
  const { readyTimeoutMs = process.platform === 'win32' ? 120_000 : 45_000 } = options;
  const { stopGraceMs = 4000, skillsEveryMs = 30 * 60_000 } = options;
  const log = createRuntimeLog(options.logFile);
  const pidFile = join(homeDir, 'qel.pid');
  const listeners = new Set<(state: QelState) => void>();
  let state: QelState = { ...stopped, devUi: parentEnv.TAVREL_QEL_DEV_UI === '1' };
  let child: ChildProcess | undefined;
  let ready: ReadyLine | undefined;
  let starting: { promise: Promise<QelState>; cancel: AbortController } | undefined;
  let stopping: Promise<QelState> | undefined;
  let skillsTimer: NodeJS.Timeout | undefined;

  /**
   * What the next start has to wait for. At first this is the runtime of a host that was killed: it would go on writing
   * into the home.
   */
  let tidied: Promise<unknown> = reclaimStalePid(pidFile, text => log.log('qel', text), stopGraceMs);

  const copy = (): QelState => ({ ...state, incompatiblePlugins: [...state.incompatiblePlugins] });

  function setState(changes: Partial<QelState>): QelState {
    state = { ...state, ...changes };
    for (const listener of [...listeners]) {
      try {
        listener(copy());
      } catch (error) {
        log.log('host', `状态订阅者出错：${errorMessage(error)}`);
      }
    }
    return copy();
  }

  const fail = (message: string, incompatiblePlugins: QelState['incompatiblePlugins'] = []) =>
    setState({
      phase: 'failed',
      error: log.redact(message),
      url: null,
      port: null,
      configFingerprint: null,
      incompatiblePlugins,
    });

  const tail = (count = tailLines) => log.recent().slice(-count);

  /** The runtime composes its configuration and prints it. */
  const dumpConfig = (paths: RuntimePaths, patchPath: string, env: Record<string, string>) =>
    new Promise<DumpResult>(resolve => {
      const args = [paths.qelEntry, '--profile', 'web', '--patch', patchPath, '--dump-config'];
      const dump = spawn(paths.nodeBin, args, {
        cwd: workspaceDir,
        env,
        windowsHide: true,
        timeout: dumpTimeoutMs,
      });
      const printed = { stdout: '', stderr: '' };
      for (const name of ['stdout', 'stderr'] as const)
        dump[name].setEncoding('utf8').on('data', text => {
          printed[name] += text;
        });
      dump.once('error', error => resolve({ ...printed, status: null, launchError: error.message }));
      dump.once('close', status => resolve({ ...printed, status }));
    });

  async function prepare(params: QelStartParams, paths: RuntimePaths, signal: AbortSignal) {
    const { runtimeDir } = paths;
    const plugins = await options.readBundledPlugins(paths);
    const legacyHarness = isLegacyEntry(await readFile(paths.qelEntry, 'utf8'));
    const sources = await Promise.all(
      runtimeNames(legacyHarness).presets.map(async ({ id, source }) => [
        id,
        await readFile(join(runtimeDir, 'harness', source), 'utf8').catch(() => undefined),
      ]),
    );
    const patch = buildAppPatch({
      ...params,
      plugins,
      legacyHarness,
      presetSources: Object.fromEntries(sources),
    });
    const patchPath = join(homeDir, 'app.patch.yml');
    await writeFile(patchPath, patch.text, { mode: 0o600 });
    if (patch.disabledPresets.length > 0) {
      const ids = patch.disabledPresets.join(' / ');
      log.log(
        'host',
        `[warn] 随附 preset ${ids} 底本读不到或形状已变，本轮整个停用（见运行时的 presets 目录）`,
      );
    }
    const configFingerprint = await qelConfigFingerprint(params);
    setState({ configFingerprint });
    const { schedule, webSearch, devContext } = params.features ?? {};
    const features = Object.entries({ schedule, webSearch, devContext }).flatMap(([name, isOn]) =>
      isOn ? name : [],
    );
    log.log(
      'host',
      `patch 已生成（${params.models.length} 个模型，默认 ${params.defaultModelId || '未覆盖'}，` +
        `shell=${params.shellEnabled ? '开' : '关'}，可选功能 ${features.join('/') || '无'}，` +
        `配置指纹 ${configFingerprint}，内置插件 ${plugins.length} 个）`,
    );

    const settings = join(homeDir, 'settings.yaml');
    if (params.locale && !(await exists(settings)) && !(await exists(`${settings}.imported`)))
      await writeFile(settings, stringify({ ui: { locale: params.locale } }));

    const market = await ensureMarketLink(homeDir, runtimeDir);
    if (market) throw new Error(market);
    for (const { packageName, label } of plugins) {
      const problem = await ensurePackageLink(homeDir, runtimeDir, packageName, label);
      if (problem) throw new Error(problem);
    }
    const usesGemini = params.models.some(({ api }) => api === 'gemini');
    const removed = await cleanCredentialArchive(homeDir, usesGemini);
    if (removed.length > 0) log.log('host', `已移除凭据存档里会盖过注入 key 的条目：${removed.join(', ')}`);
    const shims = await ensureCommandShims(homeDir, runtimeDir);
    if (shims) throw new Error(shims);

    const flag = (isOn: boolean | undefined) => (isOn ? '1' : '0');
    const env = buildChildEnv(
      parentEnv,
      {
        QEL_HOME: homeDir,
        QEL_AGENTS_HOME: join(homeDir, 'agents'),
        PARLO_API_KEY: params.apiKey,
        ...(usesGemini && { GEMINI_API_KEY: params.apiKey }),
        QEL_TELEMETRY_DISABLED: '1',
        QEL_TELEMETRY_MODE: 'DISABLED',
        TQ_SHELL_ENABLED: flag(params.shellEnabled),
        TQ_SCHEDULE_ENABLED: flag(schedule),
        TQ_WEB_SEARCH_ENABLED: flag(webSearch),
        NO_COLOR: '1',
      },
      [shimFolder(homeDir), dirname(paths.nodeBin), ...(paths.pythonBinDirs ?? [])],
    );
    const problem = checkComposedConfig(await dumpConfig(paths, patchPath, env), {
      ...{ patchPath, legacyHarness, plugins },
      shellEnabled: params.shellEnabled,
      warn: text => log.log('host', text),
    });
    if (problem) throw new Error(problem);
    log.log('host', '配置自检全部通过（danger 档 / parlo provider / shell / 市场挂载 / 浏览器移交）');
    await beforeSpawn?.(paths).catch(error =>
      log.log('qel', `[warn] 启动前准备失败，继续启动：${errorMessage(error)}`),
    );
    if (signal.aborted) throw new Cancelled();
    return { env, patchPath, plugins };
  }

  function forget(gone: ChildProcess): void {
    if (child !== gone) return;
    child = undefined;
    ready = undefined;
    clearInterval(skillsTimer);
    tidied = Promise.all([rm(pidFile, { force: true }), log.close()]);
  }

  async function end(running: ChildProcess): Promise<void> {
    if (running.pid === undefined) return;
    const exit = untilExit(running);
    const force = setTimeout(() => {
      log.log('host', `优雅退出超时（${stopGraceMs}ms），升级为强制终止`);
      if (running.pid) terminate(running.pid, { isForced: true });
    }, stopGraceMs);
    // A program without a console hears of nothing else there.
    if (process.platform === 'win32' && running.connected) running.send({ type: 'shutdown' }, () => {});
    terminate(running.pid);
    const given = new Promise(resolve => setTimeout(resolve, stopGraceMs + 2000).unref());
    await Promise.race([exit, given]);
    clearTimeout(force);
  }

  /** Waits until the runtime serves its page. Fails with the reason why it doesn't. */
  function untilReady(launched: ChildProcess, plugins: readonly BundledPlugin[], signal: AbortSignal) {
    const denied: DeniedRow[] = [];
    const { market } = runtimeNames(false);
    const watched = new Map([
      [market.id, '插件市场'],
      ...plugins.map(({ entryId, label }): [string, string] => [entryId, label]),
    ]);
    return new Promise<{ line: ReadyLine; denied: DeniedRow[] }>((resolve, reject) => {
      const timer = setTimeout(
        () => reject(new Error(`启动超时（${readyTimeoutMs}ms 未出现就绪行）`)),
        readyTimeoutMs,
      );
      signal.addEventListener('abort', () => reject(new Cancelled()), { once: true });
      const readError = (name: string) => (error: Error) =>
        log.log('qel', `${name} 读取出错：${error.message}`);
      readLines(
        launched.stdout,
        text => {
          const line = parseReadyLine(text);
          log.hide(line?.token);
          log.log('stdout', text);
          if (line) resolve({ line, denied });
        },
        readError('stdout'),
      );
      readLines(
        launched.stderr,
        text => {
          log.log('stderr', text);
          const row = readDeniedRow(text);
          const label = row && watched.get(row.entryId);
          if (row && !label) denied.push(row);
          if (row && label)
            reject(
              new Error(
                `内置插件「${label}」（${row.entryId}）未能激活，TavrelAgent 已停止：\n${tail().join('\n')}`,
              ),
            );
        },
        readError('stderr'),
      );
      launched.once('error', error => reject(new Error(`TavrelAgent 进程启动失败：${error.message}`)));
      launched.once('exit', code =>
        // Its last words are still on their way.
        setTimeout(() => {
          const plugin = findBreakingPlugin(tail(60), profileFolder(homeDir));
          const message = `TavrelAgent 进程退出（码 ${code}）\n${tail().join('\n')}`;
          reject(Object.assign(new Error(message), { plugins: plugin && [plugin] }));
        }, 100),
      );
      const settled = () => clearTimeout(timer);
      launched.once('exit', settled);
      signal.addEventListener('abort', settled, { once: true });
    });
  }

  function watch(running: ChildProcess): void {
    running.once('exit', code => {
      if (child !== running) return;
      const wasReady = state.phase === 'ready';
      forget(running);
      // What has died isn't ready, and another start helps.
      if (wasReady && !stopping) fail(`TavrelAgent 意外退出（码 ${code}）\n${tail().join('\n')}`);
    });
  }

  async function launch(params: QelStartParams, signal: AbortSignal): Promise<QelState> {
    log.hide(params.apiKey);
    hideSecret(params.apiKey);
    const paths = await options.resolvePaths();
    setState({ ...stopped, devUi: state.devUi, phase: 'starting', runtimeVersion: paths?.version ?? null });
    await tidied;
    log.reopen();
    if (!paths) return fail('TavrelAgent 运行时还没有安装');
    try {
      for (const folder of [homeDir, join(homeDir, 'agents'), workspaceDir])
        await mkdir(folder, { recursive: true, mode: 0o700 });
      log.log(
        'host',
        `运行时 ${paths.version}：node=${basename(paths.nodeBin)} entry=${basename(paths.qelEntry)} ` +
          `python=${paths.pythonBinDirs?.length ? '有' : '无'}`,
      );
      const { env, patchPath, plugins } = await prepare(params, paths, signal);
      const args = [
        paths.qelEntry,
        'web',
        '--patch',
        patchPath,
        '--host',
        '127.0.0.1',
        '--port',
        '0',
        '--no-open',
      ];
      const launched = spawn(paths.nodeBin, args, {
        ...{ cwd: workspaceDir, env, windowsHide: true },
        stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
        // Ended with all that it has started.
        detached: process.platform !== 'win32',
      });
      child = launched;
      onSpawned?.(launched);
      const identity: QelPidFile = {
        pid: launched.pid ?? 0,
        nodeBin: paths.nodeBin,
        qelEntry: paths.qelEntry,
      };
      await writeFile(pidFile, JSON.stringify(identity));
      log.log('host', `已 spawn harness，pid=${launched.pid ?? '未知'}`);
      const { line, denied } = await untilReady(launched, plugins, signal);
      const incompatible = await parseDeniedRows(denied, profileFolder(homeDir));
      const warn = (text: string) => log.log('qel', `[warn] ${text}`);
      const found = await runPluginPreflight({
        ...line,
        warn,
        signal: AbortSignal.any([signal, AbortSignal.timeout(preflightTimeoutMs)]),
      }).catch(error => {
        warn(`不兼容插件预检失败，按无不兼容处理：${errorMessage(error)}`);
        return [];
      });
      if (signal.aborted || child !== launched) throw new Cancelled();
      const known = new Set(incompatible.map(({ id }) => id));
      const incompatiblePlugins = [...incompatible, ...found.filter(({ id }) => !known.has(id))];
      log.log('host', `就绪，端口 ${line.port}；不兼容插件 ${incompatiblePlugins.length} 个`);
      ready = line;
      watch(launched);
      startSkills();
      return setState({ phase: 'ready', url: publicUrl(line), port: line.port, incompatiblePlugins });
    } catch (error) {
      const running = child;
      if (running) {
        await end(running);
        forget(running);
      }
      if (error instanceof Cancelled || signal.aborted)
        return setState({ ...stopped, devUi: state.devUi, runtimeVersion: state.runtimeVersion });
      const { plugins } = error as { plugins?: QelState['incompatiblePlugins'] };
      return fail(errorMessage(error), plugins);
    }
  }

  function startSkills(): void {
    if (!syncSkills) return;
    skillsTimer = setInterval(() => {
      void syncSkills().then(
        () => {},
        error => log.log('host', `skills 同步失败：${errorMessage(error)}`),
      );
    }, skillsEveryMs);
    skillsTimer.unref();
  }

  async function stopNow(): Promise<QelState> {
    log.log('host', '收到停止请求');
    // Also one that is still being prepared.
    starting?.cancel.abort();
    await starting?.promise;
    const running = child;
    if (running) {
      await end(running);
      forget(running);
    }
    await tidied;
    await log.close();
    return setState({
      ...{ phase: 'stopped', url: null, port: null, configFingerprint: null },
      incompatiblePlugins: [],
    });
  }

  process.once('exit', () => {
    if (child?.pid) terminate(child.pid, { isForced: true });
  });

  return {
    getState: copy,
    recentLogs: log.recent,
    appendHostLog: (text: string) => log.log('host', text),
    /** Where the runtime really serves its page, for the road that leads there. */
    readyLine: () => ready,
    /** Answers how to stop listening. */
    onState(listener: (state: QelState) => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    /** Never fails: the state says how it went. The parameters have been checked. */
    async start(params: QelStartParams): Promise<QelState> {
      while (stopping) await stopping;
      if (state.phase === 'ready') return copy();
      if (!starting) {
        const cancel = new AbortController();
        const promise = launch(params, cancel.signal).finally(() => {
          starting = undefined;
        });
        starting = { promise, cancel };
      }
      return starting.promise;
    },
    stop(): Promise<QelState> {
      stopping ??= stopNow().finally(() => {
        stopping = undefined;
      });
      return stopping;
    },
  };
}

export type QelHost = ReturnType<typeof createQelHost>;
