import { join } from 'node:path';
import type { QelStartParams } from '@/common/agent/records';
import { checkQelStartParams } from '@/common/agent/startParams';
import type { Application } from '../application';
import type { ChannelRegistry } from '../channels';
import type { HostServices } from '../services';
import { migrateExperts, setHomeAside } from './homeUpkeep';
import { createMaintenance } from './maintenance';
import { readBundledPlugins, readInstalledVersion, resolveRuntimePaths } from './releases';
import { type CanvasBridge, createCanvasBridge } from './runtime/canvasBridge';
import { createQelHost } from './runtime/qelHost';

/** All that the page may ask of the agent runtime. */
export function registerQelHandlers(
  channels: ChannelRegistry,
  { paths: { userData }, storage, mainPage }: HostServices,
  application: Pick<Application, 'onQuit'>,
): void {
  const folder = join(userData, 'qel');
  const homeDir = join(folder, 'home');
  const maintenance = createMaintenance();
  let bridge: CanvasBridge | undefined;
  const resolvePaths = () => resolveRuntimePaths(userData);
  const host = createQelHost({
    ...{ resolvePaths, readBundledPlugins, homeDir },
    workspaceDir: join(folder, 'workspace'),
    logFile: join(folder, 'qel.log'),
    parentEnv: process.env,
    publicUrl: ({ url }) => new URL(url).origin,
    onSpawned(child) {
      bridge = createCanvasBridge({
        ...{ child, mainPage },
        attachmentsDir: join(homeDir, 'attachments', 'v1', 'objects'),
        resolveLocalPath: address => storage.resolveLocalMediaPath(address),
        log: host.appendHostLog,
      });
    },
  });
  host.onState(state => mainPage()?.push('qel.onStateChanged', state));
  application.onQuit(host.stop);

  function check(params: QelStartParams) {
    const failure = checkQelStartParams(params);
    if (failure) throw new Error(failure);
  }

  async function start(params: QelStartParams) {
    await maintenance.untilOver();
    return host.start(params);
  }

  channels.handle('qel.getState', async () => {
    const [installed, version] = await Promise.all([resolvePaths(), readInstalledVersion(userData)]);
    const state = host.getState();
    return {
      ...state,
      runtimeVersion: state.runtimeVersion ?? installed?.version ?? version ?? null,
      runtimeInstalled: installed !== undefined,
      installing: null,
    };
  });
  channels.handle('qel.start', params => {
    check(params);
    return start(params);
  });
  channels.handle('qel.stop', host.stop);
  channels.handle('qel.restart', async params => {
    check(params);
    await host.stop();
    return start(params);
  });
  channels.handle('qel.getLogs', host.recentLogs);
  channels.handle('qel.resetHome', () =>
    maintenance.run('reset', async () => {
      await host.stop();
      return { ok: true, backupName: await setHomeAside(homeDir) };
    }),
  );
  channels.handle('qel.migrateExperts', assistants => migrateExperts(homeDir, assistants));
  channels.handleFrom('qel.replyCanvasCommand', (caller, reply) => bridge?.reply(caller, reply));
}
