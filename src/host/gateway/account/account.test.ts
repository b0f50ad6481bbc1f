import { startSandbox } from '@sandbox/server';
import { createSiteState } from '@sandbox/site/state';
import { callHost } from '@tests/builders/hostChannels';
import { startService } from '@tests/builders/service';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import { registerGatewayAccountProxyHandlers } from '../accountProxy';
import { registerGatewayAuthProxyHandlers } from '../authProxy';
import { createGateway } from '../gateway';
import { registerAllowListedProxyHandlers } from './allowListedProxy';
import { registerAccountInspectionHandlers } from './inspection';
import { registerPaymentHandlers } from './payments';

const hostAt = (address: string) =>
  callHost(channels => {
    const gateway = createGateway({ address: () => address, idleMs: 1000 });
    registerGatewayAuthProxyHandlers(channels, gateway);
    registerGatewayAccountProxyHandlers(channels, gateway);
    registerAccountInspectionHandlers(channels, gateway);
    registerPaymentHandlers(channels, gateway);
    registerAllowListedProxyHandlers(channels, gateway);
  });

const sandbox = await startSandbox();
afterAll(() => sandbox.stop());
const call = hostAt(sandbox.address);

let id = '';
let cookies = '';
let token = '';
beforeEach(async () => {
  Object.assign(sandbox.site, createSiteState());
  const login = await call('apiProxyLogin', 'lianxi', 'lianxi123');
  id = String(login.data?.id);
  cookies = login.cookies ?? '';
  token = String((await call('apiProxyGetUserToken', id, cookies)).data);
});

describe('API keys', () => {
  test('are made, listed with their middle hidden, revealed and deleted', async () => {
    await call('apiProxyCreateToken', id, token, '工作室');
    const list = await call('apiProxyGetTokenList', id, token);
    const [, item] = (list.data as { items: { id: number; key: string; name: string; group: string }[] })
      .items;
    expect(item).toMatchObject({ name: '工作室', group: expect.stringContaining('限时特价') });
    const revealed = await call('apiProxyGetTokenKey', id, token, item?.id ?? 0);
    expect(revealed).toMatchObject({ success: true, status: 200, data: { key: /^sk-\w+$/ } });
    expect(item?.key).not.toBe(revealed.data?.key);
    const deleted = { success: true, message: '删除成功' };
    expect(await call('apiProxyDeleteToken', id, token, item?.id ?? 0)).toEqual(deleted);
    expect(await call('apiProxyDeleteToken', id, token, item?.id ?? 0)).toMatchObject({
      success: false,
      message: expect.stringMatching(/^HTTP 404: /),
    });
  });

  test('revealing too many has its own message, and an odd id stays unsent', async () => {
    await using site = await startService(() => ({ status: 429, body: 'slow down' }));
    const host = hostAt(site.address);
    expect(await host('apiProxyGetTokenKey', id, token, 7)).toEqual({
      success: false,
      status: 429,
      message: '操作过于频繁，20 分钟内最多 20 次，请稍后再试',
    });
    await host('apiProxyDeleteToken', id, token, '../../user/self');
    expect(site.requests).toHaveLength(1);
  });

  test('deleting follows three redirects, and gives the token to no other origin', async () => {
    await using other = await startService(() => ({ status: 204 }));
    await using site = await startService(({ path }) => ({
      status: 307,
      headers: { location: path.endsWith('/1/') ? `${other.address}/` : path },
    }));
    const host = hostAt(site.address);
    expect((await host('apiProxyDeleteToken', id, token, 1)).success).toBe(true);
    expect(other.requests[0]?.headers).not.toHaveProperty('authorization');
    expect(await host('apiProxyDeleteToken', id, token, 2)).toEqual({
      success: false,
      message: 'HTTP 307: 重定向次数过多',
    });
    expect(site.requests.filter(({ path }) => path.endsWith('/2/'))).toHaveLength(4);
  });
});

test('a revoked system token opens nothing any more', async () => {
  expect((await call('apiProxyGetUserSelfWithToken', id, token)).data?.username).toBe('lianxi');
  await call('apiProxyRevokeUserToken', id, token);
  expect(await call('apiProxyGetUserSelfWithToken', id, token)).toMatchObject({
    success: false,
    message: expect.stringContaining('access token 无效'),
  });
});

describe('inspecting another account', () => {
  test('a password gives its overview and a ticket that closes it, once', async () => {
    const wrong = await call('accountInspectPassword', id, cookies, 'beiyong', 'wrong');
    expect(wrong).toEqual({ success: false, message: '账号或密码错误' });
    const proven = await call('accountInspectPassword', id, cookies, ' beiyong ', 'beiyong123');
    expect(proven.data?.overview.self?.username).toBe('beiyong');
    const ticket = proven.data?.ticket ?? '';
    const closed = { success: true, selfDeactivated: false };
    expect(await call('accountInspectDeactivate', id, cookies, ticket)).toEqual(closed);
    expect(await call('accountInspectDeactivate', id, cookies, ticket)).toMatchObject({
      success: false,
      code: 'REAUTH_REQUIRED',
    });
  });

  test('a scan does too', async () => {
    const { scene = '' } = await call('accountInspectWeChatCreate', id, cookies);
    expect((await call('accountInspectWeChatPoll', id, cookies, scene)).status).toBe('pending');
    await fetch(`${sandbox.address}/_sandbox/scan`, { method: 'POST' });
    const proven = await call('accountInspectWeChatPoll', id, cookies, scene);
    expect(proven).toMatchObject({ status: 'confirmed', data: { ticket: expect.any(String) } });
  });

  test.each([
    [{ status: 'failed' }, { success: true, status: 'failed', message: '查询失败，请稍后重试' }],
    [{ status: 'weird' }, { success: true, status: 'expired' }],
    [
      { status: 'confirmed', overview: {}, ticket: 7 },
      { success: true, status: 'confirmed' },
    ],
  ])('a scan that answers %j reads as %j', async (data, expected) => {
    await using site = await startService(() => ({ body: { success: true, data } }));
    expect(await hostAt(site.address)('accountInspectWeChatPoll', id, cookies, 'scene')).toEqual(expected);
  });

  test('asks the site nothing without a session or with arguments that it would refuse', async () => {
    await using site = await startService(() => undefined);
    const host = hostAt(site.address);
    const answers = await Promise.all([
      host('accountSelfOverview', id, ' '),
      host('accountSelfDelete', '', cookies),
      host('accountInspectPassword', id, cookies, '  ', 'x'),
      host('accountInspectSms', id, cookies, '13800138000', '1'),
      host('accountInspectWeChatPoll', id, cookies, ''),
      host('accountInspectDeactivate', id, cookies, ''),
    ]);
    expect(answers.map(({ message }) => message)).toEqual([
      '登录状态已失效，请重新登录',
      '登录状态已失效，请重新登录',
      '请输入账号和密码',
      '请输入 6 位验证码',
      '缺少 scene 参数',
      '验证已过期，请重新验证',
    ]);
    expect(site.requests).toHaveLength(0);
  });
});

test('the overview holds what the site answered, and defaults for fields of another type', async () => {
  await using site = await startService(({ path }) =>
    path === '/api/user/self'
      ? { body: { success: true, data: { id: 7, quota: 'many' } } }
      : { status: 500, body: { success: false } },
  );
  const self = { id: 7, username: '', quota: 0, used_quota: 0, phone: '', email: '', wechat_id: '' };
  expect(await hostAt(site.address)('accountSelfOverview', id, cookies)).toEqual({
    success: true,
    data: { self },
  });
});

describe('topping up', () => {
  const balance = async () => (await call('apiProxyGetUserSelf', id, cookies)).data?.quota ?? 0;

  test('an order is quoted, waits, and credits the account once it is paid', async () => {
    expect((await call('paymentQuoteAmount', id, cookies, 100)).body?.data).toBe('95.00');
    const before = await balance();
    const tradeNo = (await call('paymentLakalaPay', id, cookies, 100)).body?.data?.trade_no ?? '';
    const status = async () =>
      (await call('paymentLakalaOrderQuery', id, cookies, tradeNo)).body?.data?.status;
    expect(await status()).toBe('pending');
    await fetch(`${sandbox.address}/_sandbox/orders`, { method: 'POST' });
    expect(await status()).toBe('success');
    expect(await balance()).toBe(before + 100 * 500_000);
  });

  test('an expired session keeps its status; a site that can’t be reached has status 0', async () => {
    expect((await call('paymentGetTopupInfo', id, 'session=old')).statusCode).toBe(401);
    await using gone = await startService(() => undefined);
    await gone[Symbol.asyncDispose]();
    expect(await hostAt(gone.address)('paymentGetStatus')).toEqual({
      statusCode: 0,
      body: { success: false, message: '无法连接账号服务，请检查网络后重试' },
    });
  });

  test('a trade number travels form-encoded', async () => {
    await using site = await startService(() => ({ body: {} }));
    await hostAt(site.address)('paymentCmbOrderQuery', id, cookies, 'a b&c=d');
    expect(site.requests[0]?.path).toBe('/api/user/cmb/order?trade_no=a+b%26c%3Dd');
  });
});

describe('allow-listed paths', () => {
  test('reach the site with their query and body; a rejected token is marked', async () => {
    const month = '/api/user/checkin?month=2026-12';
    expect(await call('apiProxyCheckinGet', month, id, token)).toMatchObject({ data: { enabled: true } });
    expect((await call('apiProxyCheckinPost', '/api/user/checkin?turnstile=', {}, id, token)).success).toBe(
      true,
    );
    expect(await call('apiProxyCheckinGet', month, id, 'old token')).toEqual({
      success: false,
      message: '未登录或会话已过期，请重新登录',
      __status: 401,
    });
    expect((await call('apiProxyBillingGet', '/api/log/self', id, '')).message).toBe('缺少必要鉴权参数');
  });

  const billing = '/api/log/self';
  test.each([
    '/api/user/token',
    '/api/log/self/',
    'api/log/self',
    '@evil.example/api/log/self',
    '//evil.example/api/log/self',
    'https://evil.example/api/log/self',
    '/api//log/self',
    '/api/./log/self',
    `${billing}/../../user/token`,
    `${billing}/%2e%2e/%2e%2e/user/token`,
    '/api/log%2Fself',
    '/api/%6Cog/self',
    '/api\\log\\self',
    '/\\evil.example/api/log/self',
    '/API/log/self',
    '/api/log/self\n',
    '/api/log/self#/../../user/token',
    '\t/api/log/self',
    ['/api/log/self'],
    undefined,
  ])('refuse %j before anything is sent', async path => {
    await using site = await startService(() => ({ body: { success: true } }));
    const host = hostAt(site.address);
    expect(await host('apiProxyBillingGet', path as string, id, token)).toEqual({
      success: false,
      message: '非法的账单查询路径',
    });
    expect(site.requests).toHaveLength(0);
  });

  test('each method and family has its own list; an id is one segment', async () => {
    await using site = await startService(() => ({ body: { success: true } }));
    const host = hostAt(site.address);
    const put = (path: string) => host('apiProxyDistributionPut', path, {}, id, token);
    expect((await put('/api/user/promoter/12')).success).toBe(true);
    expect((await put('/api/user/promoter/links/12')).success).toBe(true);
    for (const path of ['/api/user/promoter', '/api/user/promoter/..', '/api/user/promoter/a/b']) {
      expect((await put(path)).message).toBe('非法的分销路径');
    }
    expect((await host('apiProxySecretCodeGet', '/api/user/topup', id, token)).message).toBe(
      '非法的暗号路径',
    );
    expect((await host('apiProxySecretCodePost', '/api/user/topup', { key: 'x' }, id, token)).success).toBe(
      true,
    );
    expect(site.requests.map(({ method, body }) => method + body)).toEqual([
      'PUT{}',
      'PUT{}',
      'POST{"key":"x"}',
    ]);
  });
});
