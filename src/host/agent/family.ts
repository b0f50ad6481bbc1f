import { join } from 'node:path';
import type { QelStartParams } from '@/common/agent/records';
import { checkQelStartParams } from '@/common/agent/startParams';
import type { Application } from '../application';
import type { Caller, ChannelRegistry } from '../channels';
import { createInstallId } from '../cloud/installId';
import type { HostServices } from '../services';
import type { AgentRoad } from '../shell/server/agentRoad';
import { migrateExperts, setHomeAside } from './homeUpkeep';
import { createMaintenance } from './maintenance';
import { readBundledPlugins, readInstalledVersion, resolveRuntimePaths } from './releases';
import { type CanvasBridge, createCanvasBridge } from './runtime/canvasBridge';
import { createQelHost } from './runtime/qelHost';
import { createContentSync } from './supply/contentSync';
import { createInstallations } from './supply/installations';
import { recoverRelease } from './supply/installRuntime';
import { createPlugins } from './supply/plugins';

const pluginsAreBusy = (outcome: string) =>
  `有插件安装/卸载正在后台进行，此时${outcome}，请等它完成（或先点「取消」）后再试`;

const refuse = (message: string) => ({ ok: false as const, message });

/** All that the page may ask of the agent runtime. */
export function registerQelHandlers(
  channels: ChannelRegistry,
  { paths: { userData }, storage, openPages, tellPages, installation, version, account }: HostServices,
  application: Pick<Application, 'onQuit'>,
  road: Pick<AgentRoad, 'origin' | 'leadTo'>,
): void {
  const folder = join(userData, 'qel');
  const homeDir = join(folder, 'home');
  const baseUrl = installation.agentDistribution;
  const getInstallId = createInstallId(userData);
  const maintenance = createMaintenance();
  let bridge: CanvasBridge | undefined;
  /** Where the user last talked to the agent. */
  let lastUse: { page: Caller; projectId: string | null } | undefined;
  function canvasInUse() {
    const pages = openPages();
    const page = pages.find(page => page === lastUse?.page) ?? (pages.length === 1 ? pages[0] : undefined);
    return page && { page, projectId: lastUse?.projectId };
  }
  const recovered = recoverRelease(userData);
  const resolvePaths = async () => {
    await recovered;
    return resolveRuntimePaths(userData);
  };

  const content = createContentSync({
    homeDir,
    baseUrl,
    appVersion: version,
    log: text => host.appendHostLog(text),
  });
  const host = createQelHost({
    resolvePaths,
    readBundledPlugins,
    homeDir,
    workspaceDir: join(folder, 'workspace'),
    logFile: join(folder, 'qel.log'),
    parentEnv: process.env,
    publicUrl: () => `${road.origin}/`,
    syncContent: content.sync,
    onSpawned(child) {
      bridge = createCanvasBridge({
        child,
        canvasInUse,
        attachmentsDir: join(homeDir, 'attachments', 'v1', 'objects'),
        resolveLocalPath: address => storage.resolveLocalMediaPath(address),
        log: host.appendHostLog,
      });
    },
  });
  road.leadTo(() => host.readyLine()?.url);
  const plugins = createPlugins({
    host,
    homeDir,
    resolvePaths,
    storeDir: join(folder, 'packages'),
    onProgress: text => tellPages('qel.onInstallProgress', text),
  });
  const installations = createInstallations({
    host,
    userData,
    resolvePaths,
    describeRequest: async () => ({
      baseUrl,
      appVersion: version,
      installId: await getInstallId(),
      accountId: account.getAccountId(),
    }),
    onProgress: progress => tellPages('qel.onRuntimeProgress', progress),
  });
  host.onState(state => tellPages('qel.onStateChanged', state));
  application.onQuit(() => {
    installations.cancel();
    return Promise.all([host.stop(), plugins.end()]);
  });

  function check(params: QelStartParams) {
    const failure = checkQelStartParams(params);
    if (failure) throw new Error(failure);
  }

  channels.handle('qel.getState', async () => {
    const [installed, version] = await Promise.all([resolvePaths(), readInstalledVersion(userData)]);
    const state = host.getState();
    const running = state.phase === 'ready' ? state.runtimeVersion : null;
    return {
      ...state,
      runtimeVersion: running ?? installed?.version ?? version ?? null,
      runtimeInstalled: installed !== undefined,
      installing: installations.progress(),
    };
  });
  channels.handle('qel.start', params => {
    check(params);
    return host.start(params);
  });
  channels.handle('qel.stop', host.stop);
  channels.handle('qel.restart', params => {
    check(params);
    return host.restart(params);
  });
  channels.handle('qel.getLogs', host.recentLogs);
  channels.handle('qel.resetHome', async () => {
    if (plugins.isBusy()) return refuse(pluginsAreBusy('重置会把它正在改写的目录挪走'));
    return maintenance.run('reset', () =>
      host.whileStopped(async () => {
        await content.untilOver();
        return { ok: true, backupName: await setHomeAside(homeDir) };
      }),
    );
  });
  channels.handle('qel.migrateExperts', assistants => migrateExperts(homeDir, assistants));
  channels.handleFrom('qel.claimCanvas', (page, projectId) => {
    lastUse = { page, projectId };
  });
  channels.handleFrom('qel.replyCanvasCommand', (caller, reply) => bridge?.reply(caller, reply));

  async function changePlugins(operation: 'install' | 'uninstall', target: string) {
    const refusal = maintenance.refusal();
    if (refusal) throw new Error(refusal);
    return plugins.run(operation, target);
  }
  channels.handle('qel.installPlugin', target => changePlugins('install', target));
  channels.handle('qel.uninstallPlugin', target => changePlugins('uninstall', target));
  channels.handle('qel.listPlugins', plugins.list);
  channels.handle('qel.cancelPluginInstall', plugins.cancel);
  channels.handle('qel.getPluginBusy', plugins.isBusy);

  channels.handle('qel.installRuntime', options =>
    installations.install({ isForced: options?.force === true }),
  );
  channels.handle('qel.cancelRuntimeInstall', installations.cancel);
  channels.handle('qel.getRuntimeInstalling', installations.progress);
  channels.handle('qel.probeRuntimeManifest', installations.probe);
  channels.handle('qel.checkRuntimeUpdate', installations.checkUpdate);
  channels.handle('qel.reinstallRuntime', async () => {
    if (plugins.isBusy()) return refuse(pluginsAreBusy('重装运行时会把它正在用的解释器删掉'));
    if (installations.isRunning()) return refuse('已有运行时安装正在进行中，请等它完成后再试');
    if ((await resolvePaths())?.version === 'dev')
      return refuse('当前用的是开发态运行时（TAVREL_AGENT_RUNTIME），不支持重新安装；请重新准备那个文件夹');
    return maintenance.run('reinstall', async () => {
      const answer = await installations.install({ isForced: true });
      // The next start finds the new release.
      if (answer.ok) await host.stop();
      return answer;
    });
  });
}
