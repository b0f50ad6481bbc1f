import type { Fault } from '@sandbox/faults';
import { startSandbox } from '@sandbox/server';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { callHost } from '@tests/builders/hostChannels';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { afterAll, expect, test } from 'vitest';
import { credentialNames, settingsKeys, writeSetting } from '@/common/settings';
import { registerAllowListedProxyHandlers } from '@/host/gateway/account/allowListedProxy';
import { registerGatewayAccountProxyHandlers } from '@/host/gateway/accountProxy';
import { registerGatewayAuthProxyHandlers } from '@/host/gateway/authProxy';
import { createGateway } from '@/host/gateway/gateway';
import { loadCredentials, saveCredential } from '@/platform/credentials';
import { submitPromoCode } from './promoCodes';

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

const path = '/api/user/topup';

/** The answer is lost after the site has credited the code, or before. */
test.each<[Fault | undefined, string]>([
  [undefined, '兑换成功，到账 ¥2.50'],
  [{ path, kind: 'status-after-accept', status: 302, times: 1 }, '兑换成功，到账 ¥2.50'],
  [{ path, kind: 'drop-in-body', times: 1 }, '兑换成功，到账 ¥2.50'],
  [{ path, kind: 'status', status: 200, body: {}, times: 1 }, '没有收到兑换结果'],
])('a redeem code whose answer meets %j says what the balance says', async (fault, text) => {
  sandbox.site.usedCodes.length = 0;
  const login = await host('apiProxyLogin', 'lianxi', 'lianxi123');
  const id = String(login.data?.id);
  writeSetting(settingsKeys.accountId, id);
  const token = await host('apiProxyGetUserToken', id, login.cookies ?? '');
  await saveCredential(credentialNames.systemToken, String(token.data));
  if (fault)
    await fetch(`${sandbox.address}/_sandbox/faults`, { method: 'POST', body: JSON.stringify(fault) });
  const { line } = await submitPromoCode('LIANXI-2026-0001', false);
  expect(line?.text).toContain(text);
});
