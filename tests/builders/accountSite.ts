import type { Fault } from '@sandbox/faults';
import { startSandbox } from '@sandbox/server';
import { afterAll } from 'vitest';
import { credentialNames, settingsKeys, writeSetting } from '@/common/settings';
import { registerAllowListedProxyHandlers } from '@/host/gateway/account/allowListedProxy';
import { registerGatewayAccountProxyHandlers } from '@/host/gateway/accountProxy';
import { registerGatewayAuthProxyHandlers } from '@/host/gateway/authProxy';
import { createGateway } from '@/host/gateway/gateway';
import { loadCredentials, saveCredential } from '@/platform/credentials';
import { enterDesktop } from './desktopBridge';
import { callHost } from './hostChannels';
import { stubSettingsStore } from './settingsStore';

/** The practice account site for the tests of a file, asked through the host as the desktop edition does. */
export async function startAccountSite() {
  const sandbox = await startSandbox();
  const host = callHost(channels => {
    const gateway = createGateway({ address: () => sandbox.address, idleMs: 1000 });
    registerGatewayAuthProxyHandlers(channels, gateway);
    registerGatewayAccountProxyHandlers(channels, gateway);
    registerAllowListedProxyHandlers(channels, gateway);
  });
  stubSettingsStore();
  const desktop = enterDesktop({
    apiProxySecretCodePost: (...args) => host('apiProxySecretCodePost', ...args),
    apiProxyGetUserSelfWithToken: (...args) => host('apiProxyGetUserSelfWithToken', ...args),
  });
  await loadCredentials();
  afterAll(async () => {
    desktop.leave();
    await sandbox.stop();
  });
  return {
    site: sandbox.site,
    /** Logs the practice account in. */
    async login(): Promise<void> {
      const login = await host('apiProxyLogin', 'lianxi', 'lianxi123');
      const id = String(login.data?.id);
      writeSetting(settingsKeys.accountId, id);
      const token = await host('apiProxyGetUserToken', id, login.cookies ?? '');
      await saveCredential(credentialNames.systemToken, String(token.data));
    },
    fail: (fault: Fault) =>
      fetch(`${sandbox.address}/_sandbox/faults`, { method: 'POST', body: JSON.stringify(fault) }),
  };
}
