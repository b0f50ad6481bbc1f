import { startService } from '@tests/builders/service';
import { describe, expect, test } from 'vitest';
import { friendlyAccountError } from '@/common/accountSite/accountErrors';
import { cookieHeaderFromSetCookie, mergeCookieHeader } from './cookies';
import { createGateway, parseGatewayJson } from './gateway';

const gatewayAt = (address: string) => createGateway({ address: () => address, idleMs: 100 });

test('cookies: later values replace earlier ones in place, attributes and nonsense are dropped', () => {
  expect(cookieHeaderFromSetCookie(['a=1; Path=/; HttpOnly', 'b=2; Path=/'])).toBe('a=1; b=2');
  expect(mergeCookieHeader('a=1; b=2; nonsense; =x', ['b=3; Path=/', 'c=4=5'])).toBe('a=1; b=3; c=4=5');
});

test.each([
  [502, 'x'.repeat(300), `服务器返回 HTTP 502：${'x'.repeat(200)}`],
  [undefined, '', '服务器返回 HTTP 0（空响应体）'],
  [200, ' \n', '服务器返回空响应（HTTP 200），请重试'],
  [200, '{', /^解析响应失败 \(HTTP 200\)，响应片段：\{：./],
])('status %s with such a body is no JSON answer', (status, body, message) => {
  expect(() => parseGatewayJson(status, Buffer.from(body))).toThrow(message);
});

describe('gatewayJsonRequest', () => {
  test('repeats a failed attempt as often as asked, and fails with the last error', async () => {
    await using site = await startService((_, index) => ({ status: 500 + index }));
    const call = gatewayAt(site.address).gatewayJsonRequest({ path: '/api/x', method: 'GET', retries: 2 });
    await expect(call).rejects.toThrow('HTTP 502');
    expect(site.requests).toHaveLength(3);
  });

  test('sends the cookies, and answers the new ones', async () => {
    await using site = await startService(() => ({
      headers: { 'set-cookie': ['s=1'] },
      body: { success: true },
    }));
    const answer = await gatewayAt(site.address).gatewayJsonRequest({
      path: '/api/x',
      method: 'POST',
      cookieHeader: 'a=1',
      body: { phone: '1' },
    });
    expect(answer).toEqual({ body: { success: true }, setCookie: ['s=1'] });
    expect(site.requests[0]).toMatchObject({ body: '{"phone":"1"}', headers: { cookie: 'a=1' } });
  });

  test.each([
    ['stays silent', () => {}, '请求超时，请检查网络后重试'],
    [
      'breaks off',
      (response: import('node:http').ServerResponse) => {
        response.writeHead(200, { 'content-length': '100' }).write('{');
        setTimeout(() => response.destroy(), 10);
      },
      '连接被中断，请重试',
    ],
  ])('fails with advice when the site %s', async (_, answer, message) => {
    await using site = await startService(() => answer);
    const call = gatewayAt(site.address).gatewayJsonRequest({ path: '/', method: 'GET' });
    await expect(call).rejects.toThrow(message);
  });
});

test.each([
  [{ status: 204 }, { statusCode: 204, body: null }],
  [
    { status: 404, body: 'no such page' },
    { statusCode: 404, body: 'no such page' },
  ],
  [{ body: { success: false } }, { statusCode: 200, body: { success: false } }],
])('gatewayRequest takes any answer: %j', async (given, expected) => {
  await using site = await startService(() => given);
  const call = gatewayAt(site.address).gatewayRequest({ path: '/', method: 'GET', headers: {} });
  expect(await call).toEqual(expected);
});

test('a path never leads away from the gateway', () => {
  const { addressOf } = gatewayAt('https://gateway.example/ignored');
  for (const path of ['//evil.example/x', '/\\evil.example', '/x@evil.example']) {
    expect(addressOf(path).origin).toBe('https://gateway.example');
  }
});

test.each([
  ['connect ECONNREFUSED 127.0.0.1:1', '无法连接账号服务，请检查网络后重试'],
  ['getaddrinfo ENOTFOUND site.example', '找不到账号服务的地址，请检查网络连接或 DNS 设置后重试'],
  ['服务器返回 HTTP 400：{"success":false,"message":"验证码错误"}', '验证码错误'],
  ['服务器返回 HTTP 503（空响应体）', '账号服务暂时不可用，请稍后重试'],
  ['该手机号已绑定其他账号', '该手机号已绑定其他账号'],
])('%s reads as %s', (text, advice) => {
  expect(friendlyAccountError(text)).toBe(advice);
});
