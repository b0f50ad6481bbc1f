import type { Fault } from '@sandbox/faults';
import { type Sandbox, startSandbox } from '@sandbox/server';
import type { SandboxTask } from '@sandbox/tasks';
import { afterAll, afterEach, beforeAll } from 'vitest';
import type { DesktopBridge, HostMember } from '@/common/bridge/api';
import { channelOf } from '@/common/bridge/members';
import { credentialNames } from '@/common/settings';
import { createChannels } from '@/host/channels';
import { registerGenericProxyHandlers } from '@/host/gateway/genericProxy';
import { replacePause } from '@/models/transport/pause';
import { loadCredentials, saveCredential } from '@/platform/credentials';
import { enterDesktop } from './desktopBridge';

/** The host's own proxy, without a window between it and the page. */
function hostMembers(): Pick<DesktopBridge, 'apiProxyPost' | 'apiProxyGet' | 'apiProxyPostMultipart'> {
  const channels = createChannels();
  registerGenericProxyHandlers(channels);
  const caller = { id: 'test', push() {} };
  const member =
    (name: HostMember) =>
    (...args: unknown[]) =>
      channels.call(caller, channelOf(name), args) as Promise<never>;
  return {
    apiProxyPost: member('apiProxyPost'),
    apiProxyGet: member('apiProxyGet'),
    apiProxyPostMultipart: member('apiProxyPostMultipart'),
  };
}

/**
 * A running sandbox for the tests of a file, reached as the desktop edition reaches its gateways: through the host's
 * proxy, with a stored key, and with waits that end at once. Faults end with each case.
 */
export function startGateways({ taskSeconds = 0.03 } = {}) {
  let sandbox: Sandbox;
  const stops: (() => unknown)[] = [];
  const ask = async (method: string, path: string, body?: unknown) =>
    (await fetch(`${sandbox.address}/_sandbox/${path}`, { method, body: JSON.stringify(body) })).json();

  beforeAll(async () => {
    sandbox = await startSandbox({ taskSeconds });
    globalThis.TavrelInstallation = sandbox.installation;
    const desktop = enterDesktop({
      ...hostMembers(),
      async uploadToCos({ filename, mimeType, data }) {
        const key = `references/${crypto.randomUUID()}-${filename}`;
        const url = `${sandbox.address}/storage/practice/${key}`;
        await fetch(url, {
          method: 'PUT',
          headers: { 'content-type': mimeType },
          body: data as Uint8Array<ArrayBuffer>,
        });
        return { success: true, url, key, bucket: 'practice' };
      },
    });
    await loadCredentials();
    await saveCredential(credentialNames.gatewayKey, gateways.key);
    stops.push(
      replacePause(() => new Promise(resolve => setTimeout(resolve, 5))),
      desktop.leave,
      () => sandbox.stop(),
    );
  });
  afterEach(() => ask('DELETE', 'faults'));
  afterAll(async () => {
    for (const stop of stops) await stop();
    globalThis.TavrelInstallation = undefined;
  });

  const gateways = {
    key: 'sk-practice-0123456789abcdef',
    get address() {
      return sandbox.address;
    },
    /** Makes the next requests to a path fail; see `Fault` for the ways. */
    fail: (fault: Fault) => ask('POST', 'faults', fault),
    /** The tasks that were accepted and would have been charged, oldest first. */
    tasks: (): Promise<SandboxTask[]> => ask('GET', 'tasks'),
    requests: (): Promise<{ method: string; path: string }[]> => ask('GET', 'log'),
  };
  return gateways;
}
