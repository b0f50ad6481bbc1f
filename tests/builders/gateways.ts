import type { Fault } from '@sandbox/faults';
import { type Sandbox, startSandbox } from '@sandbox/server';
import type { SandboxTask } from '@sandbox/tasks';
import { afterAll, afterEach, beforeAll } from 'vitest';
import type { DesktopBridge, HostMember } from '@/common/bridge/api';
import { channelOf } from '@/common/bridge/members';
import { credentialNames } from '@/common/settings';
import { createChannels } from '@/host/channels';
import { createSignedAdminApi } from '@/host/cloud/signedAdminApi';
import { registerGeminiImageHandler } from '@/host/gateway/geminiImage';
import { registerGenericProxyHandlers } from '@/host/gateway/genericProxy';
import { registerSpeechSocketHandlers } from '@/host/gateway/speech/speechHandlers';
import { registerArkAssetHandler } from '@/host/objectStorage/arkAssets';
import { registerCosUploadHandler } from '@/host/objectStorage/cosUpload';
import { registerTosUploadHandler } from '@/host/objectStorage/tosUpload';
import { createHostStorage } from '@/host/storage/hostStorage';
import { replacePause } from '@/models/transport/pause';
import { loadCredentials, saveCredential } from '@/platform/credentials';
import { enterDesktop } from './desktopBridge';
import { NodeFileReader } from './fileReader';
import { stubSettingsStore } from './settingsStore';

type HostMembers = Pick<
  DesktopBridge,
  | 'apiProxyPost'
  | 'apiProxyGet'
  | 'apiProxyPostMultipart'
  | 'geminiImageGenerate'
  | 'uploadToCos'
  | 'ttsWebSocketSynthesize'
  | 'cosyvoiceWebSocketSynthesize'
  | 'uploadToTos'
  | 'arkAssetCall'
  | 'logError'
>;

/** The host's own requests and uploads, without a window between it and the page. */
function hostMembers({ installation }: Sandbox): HostMembers {
  const channels = createChannels();
  registerGenericProxyHandlers(channels);
  registerGeminiImageHandler(channels);
  registerSpeechSocketHandlers(channels, () => installation.dashScopeBase);
  const adminApi = createSignedAdminApi({ installation, userData: '' });
  const storage = createHostStorage({ userData: '', install: '' });
  registerCosUploadHandler(channels, { installation, adminApi, storage });
  registerTosUploadHandler(channels, { installation });
  registerArkAssetHandler(channels, { installation });
  const caller = { id: 'test', push() {}, onGone: () => () => {} };
  const member =
    (name: HostMember) =>
    (...args: unknown[]) =>
      channels.call(caller, channelOf(name), args) as Promise<never>;
  return {
    apiProxyPost: member('apiProxyPost'),
    apiProxyGet: member('apiProxyGet'),
    apiProxyPostMultipart: member('apiProxyPostMultipart'),
    geminiImageGenerate: member('geminiImageGenerate'),
    uploadToCos: member('uploadToCos'),
    ttsWebSocketSynthesize: member('ttsWebSocketSynthesize'),
    cosyvoiceWebSocketSynthesize: member('cosyvoiceWebSocketSynthesize'),
    uploadToTos: member('uploadToTos'),
    arkAssetCall: member('arkAssetCall'),
    logError() {},
  };
}

/** The references that an upstream was given, in their order: by their addresses, or in the body itself. */
export async function deliveredTo(body: unknown): Promise<string[]> {
  const found = JSON.stringify(body).matchAll(
    /"(https?:[^"]+)"|(?:;base64,|"(?:data|image|image_tail)":")([\w+/=]+)"/g,
  );
  const texts = [...found].map(([, url, base64 = '']) =>
    url ? fetch(url).then(reply => reply.text()) : atob(base64),
  );
  return [...new Set(await Promise.all(texts))];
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
    globalThis.FileReader ??= NodeFileReader as never;
    stubSettingsStore();
    const desktop = enterDesktop(hostMembers(sandbox));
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
    /** What the account site remembers. */
    get site() {
      return sandbox.site;
    },
    /** Makes the next requests to a path fail; see `Fault` for the ways. */
    fail: (fault: Fault) => ask('POST', 'faults', fault),
    /** The tasks that were accepted and would have been charged, oldest first. */
    tasks: (): Promise<SandboxTask[]> => ask('GET', 'tasks'),
    requests: (): Promise<{ method: string; path: string }[]> => ask('GET', 'log'),
  };
  return gateways;
}
