import { callHost } from '@tests/builders/hostChannels';
import { startService } from '@tests/builders/service';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { addLogSink } from '@/common/log';
import { registerGenericProxyHandlers } from './genericProxy';

const call = callHost(registerGenericProxyHandlers);

/** Nobody answers there: the port was free a moment ago. */
async function closedAddress() {
  await using gone = await startService(() => undefined);
  return gone.address;
}

let lines: string[] = [];
let stopLog = () => {};
beforeEach(() => {
  lines = [];
  stopLog = addLogSink((_, tag, message) => lines.push(`[${tag}] ${message}`));
});
afterEach(() => stopLog());

test('an answer of any status is handed over whole, redirects and compression included', async () => {
  await using site = await startService(({ path }) =>
    path === '/moved'
      ? { status: 302, headers: { location: '/here' } }
      : { status: 402, headers: { 'set-cookie': ['a=1', 'b=2'] }, body: '余额不足' },
  );
  expect(await call('apiProxyGet', `${site.address}/moved`)).toMatchObject({
    success: false,
    statusCode: 402,
    data: '余额不足',
    headers: { 'set-cookie': ['a=1', 'b=2'] },
  });
});

test('sends the headers that hold something', async () => {
  await using site = await startService(() => undefined);
  const headers = { 'X-Model': 'a', 'X-Blank': ' ', 'X-None': undefined, 'user-agent': 'own' };
  await call('apiProxyPost', site.address, headers, '{}');
  const sent = site.requests[0]?.headers;
  expect(sent).toMatchObject({ 'x-model': 'a', 'user-agent': 'own' });
  expect(sent).not.toHaveProperty('x-blank');
});

describe('a request that fails', () => {
  test.each(['headers', 'fields', 'files'])('is never sent with a text as its %s', async name => {
    await using site = await startService(() => undefined);
    const request = { url: site.address, [name]: 'text' } as never;
    const failure = await call('apiProxyPostMultipart', request).then(({ error }) => error, String);
    expect(failure).toContain('格式无效');
    expect(site.requests).toEqual([]);
  });

  test('tells a request that never arrived from a lost answer', async () => {
    const refused = await call('apiProxyPost', await closedAddress(), {}, '{}');
    expect(refused).toEqual({ success: false, error: expect.stringContaining('ECONNREFUSED') });
    const unknown = await call('apiProxyGet', 'http://no-such-host.invalid/');
    expect(unknown.error).toMatch(/ENOTFOUND|EAI_AGAIN/);

    await using site = await startService(() => response => {
      response.writeHead(200, { 'content-length': '9' }).write('{');
      setTimeout(() => response.destroy(), 10);
    });
    const cut = await call('apiProxyPost', site.address, {}, '{}');
    expect(cut).toMatchObject({ success: false, statusCode: 200, error: expect.any(String) });
    expect(cut).not.toHaveProperty('data');
  });

  test('ends after its own time-out', async () => {
    await using site = await startService(() => () => {});
    const answer = await call('apiProxyPost', site.address, {}, '{}', 60);
    expect(answer).toEqual({ success: false, error: '请求超时（0s）' });
  });

  test('shows no key, whether it travels in the address, a header or the body', async () => {
    const address = await closedAddress();
    await using site = await startService(() => () => {});
    const secret = 'TOPSECRET42';
    const answers = await Promise.all([
      call('apiProxyPost', `${address}/v1:generate?key=${secret}`, { 'x-goog-api-key': secret }, secret),
      call('apiProxyGet', `${site.address}/v1?key=${secret}`, {}, 50),
      call('apiProxyGet', `https://user:${secret}@host.example/`),
      call('apiProxyGet', `no address?key=${secret}`),
      call('apiProxyPost', address, { 'x-api-key': `${secret}\n` }, ''),
      call('apiProxyPost', address, { 'x-api-key': `密${secret}` }, ''),
      call('apiProxyPost', `${address}/api/user/withdraw?token=${secret}`),
    ]);
    expect(answers.map(answer => answer.success)).not.toContain(true);
    expect(JSON.stringify(answers)).not.toContain(secret);
    expect(lines.length).toBeGreaterThan(3);
    expect(lines.join('\n')).not.toContain(secret);
  });
});

test.each([
  '/api/user/withdraw',
  '/api/user/trade/withdrawals',
  '/api/user/aff_transfer',
  '/api//user/./x/../withdraw',
  '/api/user/%77ithdraw',
  '/api/user%2Fwithdraw',
  '/api%252Fuser/WITHDRAW',
  '\\api\\user\\withdraw',
])('a POST to %s moves money and is refused unsent; a GET is sent', async path => {
  await using site = await startService(() => undefined);
  const refused = await call('apiProxyPost', `${site.address}${path}`, {}, '{}');
  expect(refused.error).toContain('提现等资金动作请前往Parlo站点完成');
  expect(site.requests).toHaveLength(0);
  expect((await call('apiProxyGet', `${site.address}${path}`)).success).toBe(true);
});

test('model requests are no fund actions', async () => {
  await using site = await startService(() => undefined);
  const answer = await call('apiProxyPost', `${site.address}/v1/images/style-transfer`, {}, '{}');
  expect(answer.success).toBe(true);
});

describe('multipart', () => {
  const buffer = Buffer.from('bytes');

  test('an upload puts its fields before the file, under the boundary that its header names', async () => {
    await using site = await startService(() => undefined);
    await call('apiProxyUploadFile', {
      url: site.address,
      fileName: '图 "1"\r\nX-Evil: 1.png',
      mimeType: 'image/png',
      buffer,
      extraFields: { type: 'input' },
    });
    const [sent] = site.requests;
    const boundary = /^multipart\/form-data; boundary=(----CorvaneComfy[0-9a-f]+)$/.exec(
      sent?.headers['content-type'] ?? '',
    )?.[1];
    expect(sent?.body.split('\r\n')).toEqual([
      `--${boundary}`,
      'Content-Disposition: form-data; name="type"',
      '',
      'input',
      `--${boundary}`,
      'Content-Disposition: form-data; name="file"; filename="图 %221%22%0D%0AX-Evil: 1.png"',
      'Content-Type: image/png',
      '',
      'bytes',
      `--${boundary}--`,
      '',
    ]);
  });

  test('a POST keeps its headers, but not their content type', async () => {
    await using site = await startService(() => undefined);
    const headers = { authorization: 'Bearer k', 'content-type': 'text/plain' };
    await call('apiProxyPostMultipart', { url: site.address, headers, files: [] });
    expect(site.requests[0]?.headers).toMatchObject({
      authorization: 'Bearer k',
      'content-type': expect.stringMatching(/^multipart\/form-data; boundary=----CorvaneGptImage/),
    });
  });

  test('an upload without bytes is refused', async () => {
    const upload = { url: 'http://x.example', fileName: 'a', mimeType: 'a/b', buffer: 'text' as never };
    expect(await call('apiProxyUploadFile', upload)).toEqual({ success: false, error: '无效的文件数据' });
  });
});
