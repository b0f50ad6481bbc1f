/** The page's facets against the web back end, with a cookie jar in the browser's place. */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { apiFetch } from '@/platform/apiFetch';
import { platformHost } from '@/platform/platformHost';
import { fetchMediaBlob, ingestRemoteMedia } from '@/platform/web/requests/remoteMedia';
import { lookUpMediaKeys } from '@/platform/web/storage/storageApi';
import { startSandbox } from '../server';

const sandbox = await startSandbox();
const web = await sandbox.serveWeb({ port: 0, pages: import.meta.dirname });
afterAll(() => Promise.all([web.stop(), sandbox.stop()]));

const { auth, http } = platformHost;
const jar = new Map<string, string>();
const plainFetch = fetch;
stubSettingsStore();
vi.stubGlobal('location', new URL(web.address));
vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
  const url = new URL(address, web.address);
  if (url.origin !== location.origin) return plainFetch(url, init);
  const headers = new Headers(init.headers);
  headers.set('cookie', [...jar.values()].join('; '));
  const response = await plainFetch(url, { ...init, headers });
  for (const line of response.headers.getSetCookie())
    jar.set(line.replace(/=.*/, ''), line.replace(/;.*/, ''));
  return response;
});
/** Uploads leave by this kind of request, which only browsers have. */
vi.stubGlobal(
  'XMLHttpRequest',
  class {
    upload = {};
    status = 0;
    responseText = '';
    onload?: () => void;
    private address = '';
    private headers = new Headers();
    open(_method: string, address: string) {
      this.address = address;
    }
    setRequestHeader(name: string, value: string) {
      this.headers.set(name, value);
    }
    async send(body: Blob) {
      const response = await plainFetch(this.address, { method: 'PUT', headers: this.headers, body });
      this.status = response.status;
      this.responseText = await response.text();
      this.onload?.();
    }
  },
);

beforeEach(async () => {
  expect(await auth.apiProxyLogin('lianxi', 'lianxi123')).toMatchObject({
    data: { id: 1001 },
    cookies: 'web',
  });
});

const whoAmI = async () => (await apiFetch('/api/session/me')).json();

test('every way to log in gives a session, and a cookie that was logged out is worthless', async () => {
  expect(await auth.apiProxyLogin('lianxi', 'wrong')).toMatchObject({ success: false, message: '密码错误' });

  await auth.smsSend('13900139000');
  const code = sandbox.site.smsCodes[0]?.code ?? '';
  expect(await auth.smsLogin('13900139000', code)).toMatchObject({ user: { id: 1002 } });

  const { scene = '', nonce = '' } = await auth.wechatMPScanCreate();
  Object.assign(sandbox.site.scans[scene] ?? {}, { status: 'confirmed' });
  expect(await auth.wechatMPScanPoll(scene)).toEqual({ success: true, status: 'confirmed' });
  expect(await auth.wechatMPScanClaim(scene, nonce)).toMatchObject({ user: { id: 1001 } });

  const cookie = jar.get('tavrel_web') ?? '';
  await apiFetch('/api/session/logout', { method: 'POST' });
  expect(await whoAmI()).toMatchObject({ code: 'SESSION_REQUIRED' });
  jar.set('tavrel_web', cookie);
  expect(await whoAmI()).toMatchObject({ code: 'SESSION_EXPIRED' });
  expect(await http.apiProxyCheckinGet('/api/user/checkin', '', '')).toMatchObject({ __status: 401 });

  const visit = async (path: string) =>
    (await fetch(path, { redirect: 'manual' })).headers.get('location') ?? '';
  const approval = await (await fetch(await visit('/api/session/wechat/start?remember=1'))).text();
  const callback = /href="(\/oauth[^"]+)"/.exec(approval)?.[1]?.replace(/&(amp|#38);/, '&') ?? '';
  expect(await visit(callback)).toBe('/');
  expect(await whoAmI()).toMatchObject({ data: { user: { apiId: 1001 } } });
  expect(await visit(callback)).toBe('/?login_error=state_invalid');
});

test('accounts are inspected through the session, and a refusal keeps its code', async () => {
  expect(await auth.accountSelfOverview('', '')).toMatchObject({
    data: { self: { username: 'lianxi' }, extra: { invitee_count: 0 } },
  });
  expect(await auth.accountInspectPassword('', '', ' beiyong ', 'beiyong123')).toMatchObject({
    data: { overview: { self: { id: 1002 } } },
  });
  expect(await auth.accountInspectDeactivate('', '', 'stale')).toMatchObject({ code: 'REAUTH_REQUIRED' });
  const { scene = '' } = await auth.accountInspectWeChatCreate('', '');
  expect(await auth.accountInspectWeChatPoll('', '', scene)).toEqual({ success: true, status: 'pending' });
});

test.each<[string, string, Record<string, string>?]>([
  ['POST', '/api/token/1/key'],
  ['POST', '/api/admin/api/token/1/key'],
  ['GET', '/api/user/token'],
  ['GET', '/_sandbox/site'],
  ['GET', '/api/media/fetch', { 'X-Media-Url': `${sandbox.address}/_sandbox/site` }],
  ['GET', '/api/media/fetch', { 'X-Media-Url': 'http://elsewhere.test/a.png' }],
  ['POST', '/api/user/checkin', { 'X-Requested-With': '' }],
  ['POST', '/v1/chat/completions?key=server-managed', { Origin: 'http://localhost:1' }],
])('%s %s is refused (%#)', async (method, path, headers) => {
  const { status } = await fetch(path, { method, headers: { 'X-Requested-With': 'page', ...headers } });
  expect([403, 415]).toContain(status);
});

test('a reference is uploaded where models can fetch it; a report goes out without a login', async () => {
  const data = new TextEncoder().encode('clip');
  const { url = '', key } = await http.uploadToCos({
    apiKey: '',
    fileType: 'video',
    filename: 'clip',
    mimeType: 'video/',
    data,
  });
  expect(key).toMatch(/\/video\/\d{13}-[a-f0-9]{8}\.mp4$/);
  expect(await (await plainFetch(url)).text()).toBe('clip');

  jar.clear();
  const report = { method: 'POST', path: '/api/telemetry/events', body: { install_id: 'a' } } as const;
  expect(await http.adminApi(report)).toMatchObject({ success: true });
  expect(await http.adminApi({ method: 'POST', path: '/api/storage/sts' })).toMatchObject({
    code: 'SESSION_REQUIRED',
  });
});

test('media of other origins come through the back end, or go straight into the cloud', async () => {
  const address = `${sandbox.address}/downloads/plain/sample.png`;
  const { size, type } = await fetchMediaBlob(address);
  const { hash, ...medium } = await ingestRemoteMedia(address);
  expect(medium).toEqual({ ext: 'png', size, mime: type });
  expect(await lookUpMediaKeys([hash])).toHaveProperty(hash);
});

test.each([
  ['/API/x.png', '不能以接口地址作为素材 /API/x.png'],
  ['/%61pi/x.png', '不能以接口地址作为素材'],
  ['/%5Capi/x.png', '不能以接口地址作为素材'],
  ['/wechat/authorize', '不是媒体文件（text/html'],
  ['ftp://a.test/x.png', '不支持的地址协议 ftp:'],
  ['http://a.test/x.png', '（HTTP 403 HOST_NOT_ALLOWED）：a.test/x.png'],
])('%s is no medium', (address, reason) => expect(fetchMediaBlob(address)).rejects.toThrow(reason));
