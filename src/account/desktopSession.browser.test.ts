import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { GatewayUser } from '@/common/bridge/gatewayApi';
import { credentialNames, settingsKeys } from '@/common/settings';
import { saveCredential } from '@/platform/credentials';
import { readIdentity } from '@/platform/identity';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { getParloApiKey, useApiConfigStore } from './apiConfig';
import { cacheTokens, readCachedTokens } from './keys/gatewayTokens';
import { isManualParloKey, readSavedTokenId, saveParloKey } from './keys/parloKey';
import { AccountApiError, createSiteClient } from './siteRequests';
import { startAccount } from './start';
import { userService } from './userService';
import { paymentService } from './wallet/topup/paymentService';

const anna: GatewayUser = { id: 7, username: 'anna', access_token: 'anna-login-token' };
const bob: GatewayUser = { id: 8, username: 'bob' };

const site = {
  apiProxyLogin: vi.fn(),
  apiProxyGetUserToken: vi.fn(),
  apiProxyRevokeUserToken: vi.fn(),
  setAccountId: vi.fn(),
  clearAccountId: vi.fn(),
  adminApi: vi.fn(),
  paymentLakalaPay: vi.fn(),
};
const agent = { stop: vi.fn() };

let desktop: ReturnType<typeof enterDesktop>;

async function start() {
  desktop = enterDesktop({ ...site, qel: agent as never });
  site.apiProxyGetUserToken.mockResolvedValue({ success: true, data: [{ token: 'token-1' }] });
  site.apiProxyRevokeUserToken.mockResolvedValue({ success: true });
  site.adminApi.mockResolvedValue({ success: true, data: { success: true } });
  return startAccount();
}

let stop: () => void;
beforeEach(async () => {
  localStorage.clear();
  stop = await start();
});
afterEach(() => {
  stop();
  desktop.leave();
  vi.resetAllMocks();
});

const secrets = () => Object.fromEntries(desktop.stored);

test('a login keeps its secrets in the credential store only, and logging out leaves none', async () => {
  await userService.saveRememberedCredentials('anna', 'anna-password');
  const answer = await userService.loginWithUserData(anna, 'session=anna', 'sms');
  localStorage.setItem(settingsKeys.balance, '12');
  expect(answer).toMatchObject({ success: true, user: { id: 'api-7', apiId: 7, username: 'anna' } });
  expect(secrets()).toEqual({
    [credentialNames.cookies]: 'session=anna',
    [credentialNames.loginToken]: 'anna-login-token',
    [credentialNames.systemToken]: 'token-1',
    [credentialNames.rememberedPassword]: 'anna-password',
  });
  expect(readIdentity()).toEqual({ identitySource: '7', authToken: 'token-1', apiId: '7' });
  expect(JSON.stringify(localStorage)).not.toMatch(/session=|token-1|anna-login-token|anna-password/);

  expect(await userService.logout()).toEqual({ success: true, message: '已退出登录' });
  expect(site.apiProxyRevokeUserToken).toHaveBeenCalledWith('7', 'token-1');
  expect(secrets()).toEqual({ [credentialNames.rememberedPassword]: 'anna-password' });
  expect(Object.keys(localStorage).sort()).toEqual([
    settingsKeys.autoLoginHeld,
    settingsKeys.rememberedUsername,
    settingsKeys.parloKeyOwner,
    settingsKeys.settingsWrittenAt,
  ]);
  expect(readIdentity).toThrow('未登录');
});

test('the host learns who is logged in, also when it was started anew', async () => {
  site.setAccountId.mockRejectedValueOnce(new Error('busy'));
  await userService.loginWithUserData(anna, 'session=anna');
  expect(readIdentity().authToken).toBe('token-1');
  stop();
  site.setAccountId.mockClear();
  stop = await startAccount();
  expect(site.setAccountId).toHaveBeenCalledExactlyOnceWith('7');
});

test('a key that the user typed in survives the logout, one of the account does not', async () => {
  desktop.stored.set(credentialNames.parloKey, 'sk-own');
  localStorage.setItem(settingsKeys.parloKeySource, 'manual');
  await userService.logout();
  expect(desktop.stored.get(credentialNames.parloKey)).toBe('sk-own');
  localStorage.setItem(settingsKeys.parloKeySource, 'token');
  await userService.logout();
  expect(desktop.stored.size).toBe(0);
});

test('accounts that take turns each pay with the key and the token that they have chosen', async () => {
  const chosen = () => [getParloApiKey(), isManualParloKey(), readSavedTokenId(), readCachedTokens().length];
  await userService.loginWithUserData(anna, 'session=anna');
  saveParloKey('sk-typed-by-anna');
  const { setVolcengineApiKey, setVolcengineApiEndpoint } = useApiConfigStore.getState();
  const ark = () => {
    const { volcengineApiKey, volcengineApiEndpoint } = useApiConfigStore.getState();
    return [volcengineApiKey, volcengineApiEndpoint];
  };
  setVolcengineApiKey('ark-key-of-anna');
  setVolcengineApiEndpoint('https://ark.anna');
  cacheTokens([{ id: 1, name: '初始令牌', key: '' }]);
  await userService.logout();
  await userService.loginWithUserData(bob, 'session=bob');
  expect(chosen()).toEqual([undefined, false, '', 0]);
  expect(ark()).toEqual(['', '']);
  saveParloKey('sk-of-bob', 5);
  await userService.logout();
  await userService.loginWithUserData(anna, 'session=anna');
  expect(chosen()).toEqual(['sk-typed-by-anna', true, '', 0]);
  expect(ark()).toEqual(['ark-key-of-anna', 'https://ark.anna']);
  await userService.loginWithUserData(bob, 'session=bob');
  expect(chosen()).toEqual([undefined, false, '5', 0]);

  // Typed before the studio noted whose a key is.
  saveParloKey('sk-older');
  localStorage.removeItem(settingsKeys.parloKeyOwner);
  localStorage.setItem(settingsKeys.lastOwner, '8');
  await userService.loginWithUserData(anna, 'session=anna');
  expect(getParloApiKey()).toBe('sk-typed-by-anna');

  // Typed while nobody was logged in: the next login's own from then on, and nothing else is.
  await userService.logout();
  saveParloKey('sk-typed-before');
  await userService.loginWithUserData(bob, 'session=bob');
  expect([getParloApiKey(), ...ark()]).toEqual(['sk-typed-before', '', '']);
  await userService.logout();
  setVolcengineApiKey('ark-key-typed-before');
  await userService.loginWithUserData(anna, 'session=anna');
  expect([getParloApiKey(), ark()[0]]).toEqual([undefined, 'ark-key-typed-before']);
  await userService.logout();
  await userService.loginWithUserData(bob, 'session=bob');
  expect([getParloApiKey(), ...ark()]).toEqual(['sk-typed-before', '', '']);

  // Whoever only tries the key that is there, or removes it, takes nobody's.
  setVolcengineApiKey('ark-key-of-bob');
  for (const [account, key, typed] of [
    [anna, 'ark-key-typed-before', 'ark-key-typed-before'],
    [bob, 'ark-key-of-bob', ''],
    [anna, 'ark-key-typed-before', ''],
  ] as const) {
    await userService.logout();
    await userService.loginWithUserData(account, 'session');
    expect(ark()[0]).toBe(key);
    await userService.logout();
    setVolcengineApiKey(typed);
  }
});

test('a typed key of the older gateway is in use again after the login of whoever typed it', async () => {
  const inUse = () => useApiConfigStore.getState().tavrelApiKey;
  await userService.loginWithUserData(anna, 'session=anna');
  await saveCredential(credentialNames.legacyManualKey, 'sk-typed');
  useApiConfigStore.getState().setTavrelApiKey('sk-typed');
  await userService.logout();
  expect(inUse()).toBe('');
  await userService.loginWithUserData(anna, 'session=anna');
  expect(inUse()).toBe('sk-typed');
  await userService.logout();
  for (const _ of ['first', 'second']) {
    await userService.loginWithUserData(bob, 'session=bob');
    expect(inUse()).toBe('');
    await userService.logout();
  }
  await userService.loginWithUserData(anna, 'session=anna');
  expect(inUse()).toBe('sk-typed');
});

test('the next account inherits nothing, even when its own token can not be fetched', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  site.apiProxyGetUserToken.mockResolvedValue({ success: true, data: [] });
  expect(await userService.loginWithUserData(bob, '')).toMatchObject({ success: true });
  expect(secrets()).toEqual({});
  expect(readIdentity).toThrow('未登录');
});

test('whoever logs in without a logout spends nothing of the last account’s', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  useApiConfigStore.getState().setParloApiKey('sk-anna');
  agent.stop.mockClear();
  site.apiProxyGetUserToken.mockResolvedValue({ success: false });
  await userService.loginWithUserData({ ...anna, username: 'anna again' }, 'session=anna');
  expect(getParloApiKey()).toBe('sk-anna');
  expect(agent.stop).not.toHaveBeenCalled();
  await userService.loginWithUserData(bob, 'session=bob');
  expect(getParloApiKey()).toBeUndefined();
  expect(agent.stop).toHaveBeenCalledOnce();
});

test('keys that another window changes count here at once, but for those being typed here', async () => {
  desktop.changeElsewhere(credentialNames.parloKey, 'sk-bob');
  expect([getParloApiKey(), useApiConfigStore.getState().parloApiKey]).toEqual(['sk-bob', 'sk-bob']);
  useApiConfigStore.getState().setParloApiKey('sk-typed');
  desktop.changeElsewhere(credentialNames.parloKey, 'sk-late');
  expect(getParloApiKey()).toBe('sk-typed');
  await vi.waitFor(() => {
    desktop.changeElsewhere(credentialNames.parloKey);
    expect(getParloApiKey()).toBeUndefined();
  }, 10_000);
});

test('entries that an earlier version kept in the plain settings move into the store', async () => {
  localStorage.setItem(credentialNames.cookies, '"session=old"');
  stop();
  stop = await startAccount();
  expect(localStorage.getItem(credentialNames.cookies)).toBeNull();
  expect(userService.getStoredCookies()).toBe('session=old');
});

function checkIn() {
  const get = vi.fn(async (_path: string, _accountId: string, systemToken: string) =>
    systemToken === 'token-2'
      ? { success: true, data: 'ok' }
      : { success: false, __status: 401, message: '未登录或会话已过期，请重新登录' },
  );
  return { get, request: createSiteClient({ hostProxy: { get } }) };
}

test('an order on the plaza renews a refused token, and is sent once more in the same name', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  site.apiProxyGetUserToken.mockResolvedValue({ success: true, data: 'token-2' });
  site.adminApi.mockImplementation(async ({ authToken }) =>
    authToken === 'token-2'
      ? { success: true, data: { success: true, data: 'ordered' } }
      : { success: false, code: 'INTROSPECT_REJECTED', error: '[adminApi] 登录状态已失效' },
  );
  expect(await callMarketplaceApi('POST', '/orders')).toBe('ordered');
});

const rejected = { accountId: '7', systemToken: 'token-1' };

test('ten calls that meet a rejected token succeed after one recovery; a late one uses its token', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  site.apiProxyGetUserToken.mockClear();
  site.apiProxyGetUserToken.mockResolvedValue({ success: true, data: 'token-2' });
  const { request } = checkIn();
  const calls = Array.from({ length: 10 }, () => request('GET', '/api/user/checkin', rejected));
  expect(await Promise.all(calls)).toEqual(Array(10).fill('ok'));
  expect(await request('GET', '/api/user/checkin', rejected)).toBe('ok');
  expect(site.apiProxyGetUserToken).toHaveBeenCalledTimes(1);
  expect(readIdentity().authToken).toBe('token-2');
});

test('a call that is rejected after a change of account is not repeated for the next user', async () => {
  site.apiProxyGetUserToken.mockResolvedValue({ success: true, data: 'token-2' });
  await userService.loginWithUserData(bob, 'session=bob');
  const { get, request } = checkIn();
  await expect(request('GET', '/api/user/checkin', rejected)).rejects.toMatchObject({ kind: 'AUTH' });
  expect(get).toHaveBeenCalledTimes(1);
});

test('an order that is rejected after a change of account is not placed for the next user', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  site.paymentLakalaPay.mockImplementation(async () => {
    await userService.loginWithUserData(bob, 'session=bob');
    return { statusCode: 401 };
  });
  await expect(paymentService.lakalaPay(10)).rejects.toMatchObject({ kind: 'AUTH' });
  expect(site.paymentLakalaPay.mock.calls).toEqual([['7', 'session=anna', 10]]);
});

test('when the session can not be renewed the user is asked to log in again, without a loop', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  site.apiProxyGetUserToken.mockResolvedValue({ success: false, message: 'expired' });
  const { get, request } = checkIn();
  const failure = await request('GET', '/api/user/checkin', rejected).catch(error => error);
  expect(failure).toBeInstanceOf(AccountApiError);
  expect(failure).toMatchObject({ kind: 'AUTH', message: '未登录或会话已过期，请重新登录' });
  expect(get).toHaveBeenCalledTimes(1);
});

test('the remembered password renews only the session of its own account', async () => {
  await userService.saveRememberedCredentials('anna', 'anna-password');
  await userService.loginWithUserData(bob, 'session=bob');
  const before = secrets();
  site.apiProxyGetUserToken.mockResolvedValue({ success: false });
  site.apiProxyLogin.mockResolvedValue({ success: true, data: anna, cookies: 'session=anna' });
  expect(await userService.recoverTavrelSession()).toMatchObject({ success: false });
  expect(userService.getCurrentUser()?.username).toBe('bob');
  expect(secrets()).toEqual(before);

  await userService.loginWithUserData(anna, 'session=old');
  site.apiProxyGetUserToken.mockImplementation(async (_id, cookies) =>
    cookies === 'session=anna' ? { success: true, data: 'token-3' } : { success: false },
  );
  expect(await userService.recoverTavrelSession()).toEqual({
    success: true,
    accountId: '7',
    systemToken: 'token-3',
  });
});

test('a recovery that ends after the logout stores nothing', async () => {
  await userService.loginWithUserData(anna, 'session=anna');
  let answer: (value: unknown) => void = () => {};
  site.apiProxyGetUserToken.mockReturnValue(new Promise(resolve => (answer = resolve)));
  const recovery = userService.recoverTavrelSession();
  await userService.logout();
  answer({ success: true, data: 'token-2' });
  expect(await recovery).toMatchObject({ success: false });
  expect(secrets()).toEqual({});
});
