/*
 * Gets a release ready for launch and has it prove that it would run as the host has decided. The
 * folders come first, then the patch, the mended home and the environment; lastly the runtime
 * dumps its composed configuration, which is checked. The order counts, since the dump reads the
 * patch and is pointed at the home. The patch path and environment used for the dump are handed
 * back, so that the launch runs with the same ones. An obstacle that a helper reports as text is
 * thrown as a StartFailure; other errors pass through unchanged.
 */
import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { stringify } from 'yaml';
import type { QelStartParams } from '@/common/agent/records';
import { pathExists } from '@/host/pathExists';
import { isLegacyEntry, runtimeNames } from '../runtimeTable';
import { preparePluginWorkspace } from '../supply/pluginWorkspace';
import { buildChildEnv } from './childEnv';
import { checkComposedConfig } from './composedConfig';
import {
  cleanCredentialArchive,
  ensureCommandShims,
  ensureMarketLink,
  ensurePackageLink,
  type RuntimePaths,
  shimFolder,
} from './home';
import { type BundledPlugin, buildAppPatch } from './patch';
import { runCommand } from './processes';
import type { RuntimeLog } from './runtimeLog';
import { StartFailure } from './startFailure';

/**
 * When this runs out, runCommand still resolves, with a null code and a failure text, so a hanging
 * dump reaches the check instead of holding up the start.
 */
const dumpTimeoutMs = 30_000;

interface Preparation {
  params: QelStartParams;
  configFingerprint: string;
  paths: RuntimePaths;
  plugins: readonly BundledPlugin[];
  homeDir: string;
  workspaceDir: string;
  parentEnv: NodeJS.ProcessEnv;
  log: Pick<RuntimeLog, 'log'>;
  signal: AbortSignal;
}

/**
 * The helpers answer null for success and otherwise the reason. The first reason ends the
 * preparation, so later steps don't run.
 */
const accept = (failure: string | null) => {
  if (failure !== null) throw new StartFailure(failure);
};

/** Writes what the host decides about the runtime. Answers the file. */
async function writePatch(options: Preparation, legacyHarness: boolean): Promise<string> {
  const { params, configFingerprint, paths, plugins, homeDir, log } = options;
  const { presets, creationPreset } = runtimeNames(legacyHarness);
  // A source that can't be read becomes undefined instead of rejecting, so one missing preset
  // doesn't bring down the whole batch.
  const sources = await Promise.all(
    presets.map(async ({ id, source }) => [
      id,
      await readFile(join(paths.runtimeDir, 'harness', source), 'utf8').catch(() => undefined),
    ]),
  );
  const patch = buildAppPatch({
    ...params,
    plugins,
    legacyHarness,
    presetSources: Object.fromEntries(sources),
  });
  const path = join(homeDir, 'app.patch.yml');
  await writeFile(path, patch.text, { mode: 0o600 });

  const isUnreadable = '底本读不到或形状已变，本轮整个停用（见运行时的 presets 文件夹）';
  // The creation preset has a warning of its own, so it is taken out here; a list that has become
  // shorter shows that it was among the disabled ones.
  const stock = patch.disabledPresets.filter(id => id !== creationPreset);
  if (stock.length < patch.disabledPresets.length) log.log('host', `[warn] 创造模式${isUnreadable}`);
  if (stock.length > 0) log.log('host', `[warn] 随附 preset ${stock.join(' / ')} ${isUnreadable}`);
  // With { schedule: true, webSearch: false } this gives ['schedule'], as flatMap drops the empty
  // arrays.
  const features = Object.entries(params.features ?? {}).flatMap(([name, isOn]) => (isOn ? name : []));
  log.log(
    'host',
    `patch 已生成（${params.models.length} 个模型，默认 ${params.defaultModelId || '未覆盖'}，` +
      `shell=${params.shellEnabled ? '开' : '关'}，可选功能 ${features.join('/') || '无'}，` +
      `配置指纹 ${configFingerprint}，内置插件 ${plugins.length} 个）`,
  );
  return path;
}

/** Mends the agent's home, so that the runtime finds there what the host has decided. */
async function prepareHome({ params, paths, plugins, homeDir, log }: Preparation): Promise<void> {
  const { runtimeDir } = paths;
  // The locale is only a first value: where settings.yaml or settings.yaml.imported exists,
  // nothing is written, so what stands there survives.
  const settings = join(homeDir, 'settings.yaml');
  if (params.locale && !(await pathExists(settings)) && !(await pathExists(`${settings}.imported`)))
    await writeFile(settings, stringify({ ui: { locale: params.locale } }));
  accept(await ensureMarketLink(homeDir, runtimeDir));
  for (const { packageName, label } of plugins)
    accept(await ensurePackageLink(homeDir, runtimeDir, packageName, label));
  await preparePluginWorkspace(homeDir, paths);
  const removed = await cleanCredentialArchive(homeDir, usesGemini(params));
  if (removed.length > 0) log.log('host', `已移除凭据存档里会盖过注入 key 的条目：${removed.join(', ')}`);
  accept(await ensureCommandShims(homeDir, runtimeDir));
}

/**
 * One such model is enough for the key to be passed under its second name too, and the cleaning of
 * the credential archive is told the same.
 */
const usesGemini = ({ models }: QelStartParams) => models.some(({ api }) => api === 'gemini');
const flag = (isOn: boolean | undefined) => (isOn ? '1' : '0');

function runtimeEnv({ params, paths, homeDir, parentEnv }: Preparation): Record<string, string> {
  const { apiKey, shellEnabled, features } = params;
  return buildChildEnv(
    parentEnv,
    {
      QEL_HOME: homeDir,
      QEL_AGENTS_HOME: join(homeDir, 'agents'),
      PARLO_API_KEY: apiKey,
      ...(usesGemini(params) && { GEMINI_API_KEY: apiKey }),
      QEL_TELEMETRY_DISABLED: '1',
      QEL_TELEMETRY_MODE: 'DISABLED',
      TQ_SHELL_ENABLED: flag(shellEnabled),
      TQ_SCHEDULE_ENABLED: flag(features?.schedule),
      TQ_WEB_SEARCH_ENABLED: flag(features?.webSearch),
      NO_COLOR: '1',
    },
    [shimFolder(homeDir), dirname(paths.nodeBin), ...(paths.pythonBinDirs ?? [])],
  );
}

/**
 * All that comes before the launch, up to the proof that the runtime would run as the host has decided. Fails with the
 * reason why it can't.
 */
export async function prepareStart(
  options: Preparation,
): Promise<{ env: Record<string, string>; patchPath: string }> {
  const { params, paths, plugins, homeDir, workspaceDir, log, signal } = options;
  for (const folder of [homeDir, join(homeDir, 'agents'), workspaceDir])
    await mkdir(folder, { recursive: true });
  // The folder holds the user's conversations and credentials, whoever has made it.
  await chmod(homeDir, 0o700);
  log.log(
    'host',
    `运行时 ${paths.version}：node=${basename(paths.nodeBin)} entry=${basename(paths.qelEntry)} ` +
      `python=${paths.pythonBinDirs?.length ? '有' : '无'}`,
  );
  // Decided once from the entry's text, then given to both the patch and the check, so that the
  // two can't disagree.
  const legacyHarness = isLegacyEntry(await readFile(paths.qelEntry, 'utf8'));
  const patchPath = await writePatch(options, legacyHarness);
  await prepareHome(options);
  const env = runtimeEnv(options);
  const dump = await runCommand(
    paths.nodeBin,
    [paths.qelEntry, '--profile', 'web', '--patch', patchPath, '--dump-config'],
    { cwd: workspaceDir, env, timeoutMs: dumpTimeoutMs, signal },
  );
  // runCommand resolves even when it is cancelled, so the abort has to be raised here, before the
  // cut-off dump is judged as a configuration.
  signal.throwIfAborted();
  accept(
    checkComposedConfig(dump, {
      patchPath,
      legacyHarness,
      plugins,
      shellEnabled: params.shellEnabled,
      warn: text => log.log('host', text),
    }),
  );
  log.log('host', '配置自检全部通过（danger 档 / parlo provider / shell / 市场挂载 / 浏览器移交）');
  return { env, patchPath };
}
