/*
 * Installs, removes and lists plugins by running the runtime's own command. `run` checks the
 * target, takes the lock in `running` and starts `operate`, which asks `pluginOpGate` for leave,
 * keeps a copy of the package files, runs the command and puts the files back when it fails.
 * Refusals ahead of the command reject, while the command's own outcome comes back as a
 * `PluginOpResult`. `readMarket` serves both the gate and `list`.
 */
import { readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { checkPluginTarget } from '@/common/agent/pluginTarget';
import type { PluginOpResult, QelState } from '@/common/agent/records';
import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { buildChildEnv } from '../runtime/childEnv';
import { ensureCommandShims, profileFolder, type RuntimePaths, shimFolder } from '../runtime/home';
import { enterRuntime } from '../runtime/preflight';
import type { QelHost } from '../runtime/qelHost';
import { marketStatusPath, missingPackageManagerPattern, pluginCommand } from '../runtimeTable';
import { createPackageManager } from './packageManager';
import { preparePluginWorkspace, readInstalledPlugins, rememberPackageFiles } from './pluginWorkspace';

type PluginOperation = 'install' | 'uninstall';

/**
 * `busy` must be there, since the gate depends on it, but `installed` is lenient: `{ a: '1.0', b:
 * 3 }` keeps just `a`, and something that isn't a record becomes `{}`.
 */
const marketStatus = z.object({
  busy: z.boolean(),
  installed: z
    .record(z.string(), z.unknown())
    .catch({})
    .transform(map =>
      Object.fromEntries(
        Object.entries(map).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
      ),
    ),
});

export type MarketStatus = z.infer<typeof marketStatus>;

/** Why the plugins' folder can't be changed now; null when it can. The runtime's market may be changing it too. */
export function pluginOpGate(
  phase: QelState['phase'],
  status: MarketStatus | null,
  operation: PluginOperation,
): string | null {
  // In other phases `operate` doesn't ask the market at all, so a null status is no obstacle.
  if (phase !== 'ready') return null;
  // An unknown state blocks an install but not an uninstall, so a plugin can still be removed when
  // the market doesn't answer.
  if (!status)
    return operation === 'uninstall'
      ? null
      : '读不到插件市场的状态，无法确认此刻是否有安装在进行；请稍后重试。';
  return status.busy ? '插件市场正在安装其它插件，请等它完成后再试（同时改动插件目录会互相破坏）。' : null;
}

const withoutVersion = (target: string) => target.replace(/(?!^)@.*$/, '');

interface PluginsOptions {
  host: Pick<QelHost, 'getState' | 'readyLine'>;
  homeDir: string;
  /** Where packages are kept once for all homes. */
  storeDir: string;
  resolvePaths(): Promise<RuntimePaths | undefined>;
  onProgress(text: string): void;
}

/** Installs and removes the user's own plugins with the runtime's package manager. */
export function createPlugins({ host, homeDir, storeDir, resolvePaths, onProgress }: PluginsOptions) {
  const packages = createPackageManager();
  let running: Promise<PluginOpResult> | undefined;

  async function readMarket(): Promise<MarketStatus | null> {
    const ready = host.readyLine();
    if (!ready) return null;
    try {
      // One deadline of five seconds covers entering the runtime and the request together.
      const signal = AbortSignal.timeout(5000);
      const { origin, headers } = await enterRuntime({ ...ready, signal });
      const answer = await fetch(origin + marketStatusPath, { signal, headers });
      return answer.ok ? (marketStatus.safeParse(await answer.json()).data ?? null) : null;
    } catch {
      return null;
    }
  }

  /** The package is there, but the runtime finds nothing to load in it. */
  async function isNoPlugin(name: string): Promise<boolean> {
    const path = join(profileFolder(homeDir), 'node_modules', ...name.split('/'), 'package.json');
    const manifest: unknown = await readFile(path, 'utf8')
      .then(JSON.parse)
      .catch(() => undefined);
    // A manifest that is missing or doesn't parse counts as no plugin too.
    return !isRecord(manifest) || !isRecord(manifest.qel) || !manifest.qel.bundle;
  }

  async function operate(operation: PluginOperation, target: string): Promise<PluginOpResult> {
    const paths = await resolvePaths();
    if (!paths) throw new Error('运行时未安装');
    const { phase } = host.getState();
    const refusal = pluginOpGate(phase, phase === 'ready' ? await readMarket() : null, operation);
    if (refusal) throw new Error(refusal);
    const problem = await ensureCommandShims(homeDir, paths.runtimeDir);
    if (problem) throw new Error(problem);
    // Taken before `preparePluginWorkspace`, so that what it creates or edits is undone as well if
    // the command fails.
    const restore = await rememberPackageFiles(homeDir);
    if (operation === 'install') await preparePluginWorkspace(homeDir, paths);
    const { code, stderr } = await packages.run({
      program: paths.nodeBin,
      args: pluginCommand(operation, paths.qelEntry, target),
      cwd: homeDir,
      env: buildChildEnv(
        process.env,
        {
          QEL_HOME: homeDir,
          QEL_AGENTS_HOME: join(homeDir, 'agents'),
          QEL_TELEMETRY_DISABLED: '1',
          NO_COLOR: '1',
          npm_config_store_dir: storeDir,
        },
        [shimFolder(homeDir), dirname(paths.nodeBin)],
      ),
      onProgress,
    });
    // A cancelled or timed-out run doesn't end with code 0 either, so it's rolled back like other
    // failures.
    if (code !== 0) {
      await restore();
      // Stderr can contain credentials, so the detail is masked before it's handed out; the
      // pattern below is tested against the raw text.
      const detail = maskSecrets(stderr.trim()) || undefined;
      return { kind: missingPackageManagerPattern.test(stderr) ? 'pnpm-missing' : 'failed', detail };
    }
    const name = withoutVersion(target);
    return operation === 'install' && (await isNoPlugin(name))
      ? { kind: 'not-a-plugin', name }
      : { kind: 'ok' };
  }

  return {
    isBusy: () => running !== undefined,
    cancel: packages.cancel,
    /** Cancels what runs, and waits until the home is as it was before. */
    async end(): Promise<void> {
      packages.cancel();
      // `running` settles after the rollback in `operate`. Its error belongs to the caller of
      // `run`, so it's swallowed here.
      await running?.catch(() => {});
    },
    async run(operation: PluginOperation, value: unknown): Promise<PluginOpResult> {
      const checked = checkPluginTarget(value);
      if (!checked.ok) throw new Error(checked.reason);
      if (running) throw new Error('已有安装在进行中，请等它完成后再试');
      // Has to come before `operate`, which awaits several steps ahead of the command: a cancel
      // during these is then remembered, and `packages.run` returns without starting a process.
      packages.expect();
      running = operate(operation, checked.target).finally(() => {
        running = undefined;
      });
      return running;
    },
    // An answer from the market wins even when its list is empty; `package.json` is read only when
    // there is no answer.
    list: async () => (await readMarket())?.installed ?? readInstalledPlugins(homeDir),
  };
}
