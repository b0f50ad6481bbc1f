import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startSandbox } from '@sandbox/server';
import { createSiteState } from '@sandbox/site/state';
import { callHost } from '@tests/builders/hostChannels';
import { startService } from '@tests/builders/service';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { sha256Hex } from '@/common/contentHash';
import { addLogSink } from '@/common/log';
import type { AccountIdentity } from '@/common/results';
import { createCurrentAccount } from '../gateway/currentAccount';
import type { HostServices } from '../services';
import { registerCloudStorageHandlers } from './family';
import { createSignedAdminApi } from './signedAdminApi';

const folder = await mkdtemp(join(tmpdir(), 'tavrel-cloud-'));
const sandbox = await startSandbox();
afterAll(async () => {
  await sandbox.stop();
  await rm(folder, { recursive: true });
});

const account = createCurrentAccount();
const createApi = (installation = sandbox.installation) =>
  createSignedAdminApi({ installation, userData: folder });

let root = folder;
const call = callHost(channels =>
  registerCloudStorageHandlers(channels, {
    installation: sandbox.installation,
    adminApi: createApi(),
    account,
    version: '1.2.3',
    storage: {
      getStorageRoot: () => root,
      places: () => ({ rootPath: root, cacheDir: join(folder, 'cache') }),
      findAssetFileByHash: async () => undefined,
      findLocalFile: async (path: string) => path.replace('/moved/', '/'),
    },
  } as unknown as HostServices),
);

const identity: AccountIdentity = { identitySource: 'sk-key', authToken: 'token', apiId: '1001' };
beforeEach(() => {
  root = folder;
  Object.assign(sandbox.site, { ...createSiteState(), systemTokens: { token: 1001 } });
});

const setFault = (fault: object) =>
  fetch(`${sandbox.address}/_sandbox/faults`, { method: 'POST', body: JSON.stringify(fault) });
const sentTo = async (path: string) => {
  const log = (await (await fetch(`${sandbox.address}/_sandbox/log`)).json()) as {
    method: string;
    path: string;
  }[];
  return log.filter(request => request.path.startsWith(path)).map(({ method }) => method);
};

describe('signed calls', () => {
  const sync = { method: 'POST', path: '/api/users/sync?from=page', identitySource: 'sk-key' } as const;

  test('the back end takes the signature: with a query, a body in Chinese, and none', async () => {
    const { signedAdminApiFetch } = createApi();
    expect(await signedAdminApiFetch({ ...sync, body: { name: '练习' } })).toMatchObject({
      success: true,
      httpStatus: 200,
      data: { success: true },
    });
    const signedGet = {
      method: 'GET',
      path: '/api/storage/media/keys?hashes=a',
      body: { left: 'out' },
    } as const;
    expect((await signedAdminApiFetch({ ...signedGet, ...identity })).success).toBe(true);
    const other = createApi({ ...sandbox.installation, adminSigningSecret: 'another' });
    expect(await other.signedAdminApiFetch(sync)).toMatchObject({ code: 'BAD_SIGNATURE', httpStatus: 401 });
  });

  test('a wrong clock is put right once, for later calls too', async () => {
    const { signedAdminApiFetch } = createApi();
    sandbox.site.adminClockOffsetSec = 4000;
    const before = (await sentTo('/api/users/sync')).length;
    expect((await signedAdminApiFetch(sync)).success).toBe(true);
    expect((await signedAdminApiFetch(sync)).success).toBe(true);
    expect(await sentTo('/api/users/sync')).toHaveLength(before + 3);
  });

  test('a clock that stays wrong is a failure with the time', async () => {
    await using site = await startService(() => ({
      status: 401,
      body: { code: 'TIMESTAMP_SKEW', serverTime: 1_700_000_000 },
    }));
    const { signedAdminApiFetch } = createApi({ ...sandbox.installation, adminSite: site.address });
    expect(await signedAdminApiFetch(sync)).toMatchObject({
      success: false,
      code: 'TIMESTAMP_SKEW',
      serverTime: 1_700_000_000_000,
    });
    expect(site.requests).toHaveLength(2);
    expect(site.requests[0]?.headers['x-sig-nonce']).not.toBe(site.requests[1]?.headers['x-sig-nonce']);
  });

  test.each([
    [
      { status: 400, body: { code: 'X', message: 'M' } },
      { code: 'X', error: '[adminApi] M' },
    ],
    [{ status: 502 }, { code: 'INTERNAL_ERROR', error: '[adminApi] HTTP 502' }],
    [
      { status: 403, body: { error: { message: '额度已用完' } } },
      { code: 'INTERNAL_ERROR', error: '[adminApi] 额度已用完' },
    ],
    [{ status: 429, headers: { 'retry-after': '7' } }, { retryAfterMs: 7000 }],
  ])('answer %j is the failure %j', async (answer, expected) => {
    await using site = await startService(() => answer);
    const { signedAdminApiFetch } = createApi({ ...sandbox.installation, adminSite: site.address });
    expect(await signedAdminApiFetch(sync)).toMatchObject({ success: false, ...expected });
  });

  test('a path can’t lead to another host, and a site that is gone is a network error', async () => {
    const { signedAdminApiFetch } = createApi();
    expect(await signedAdminApiFetch({ ...sync, path: '@evil.example/' })).toMatchObject({
      code: 'INVALID_PARAMS',
    });
    await using gone = await startService(() => undefined);
    await gone[Symbol.asyncDispose]();
    const lost = createApi({ ...sandbox.installation, adminSite: gone.address });
    expect(await lost.signedAdminApiFetch(sync)).toMatchObject({ code: 'NETWORK_ERROR' });
  });
});

test('reports carry the installation’s own identity, the same after a restart', async () => {
  account.set('1001');
  const body = { events: [] };
  const report = {
    method: 'POST',
    path: '/api/telemetry/events',
    body,
    identitySource: 'telemetry',
  } as const;
  expect((await call('adminApi', report)).success).toBe(true);
  expect(sandbox.site.reports.at(-1)?.report).toEqual({
    events: [],
    install_id: await createApi().getOrCreateInstallId(),
    api_id: 1001,
    app_version: '1.2.3',
  });
});

describe('cloud media', () => {
  const text = 'the bytes of a picture';
  const filePath = join(folder, 'picture.PNG');
  let hash = '';
  beforeAll(async () => {
    await writeFile(filePath, text);
    hash = await sha256Hex(Buffer.from(text));
  });
  const picture = () => ({ filePath, hash, ext: 'png', mime: 'image/png', identity });
  const assets = () => readdir(join(root, 'assets')).catch(() => []);

  test('a file goes up once and comes down whole, in one transfer for all who ask', async () => {
    expect(await call('cloudMediaHash', join(folder, 'moved/picture.PNG'))).toMatchObject({
      hash,
      size: text.length,
      ext: 'png',
    });
    expect(await call('cloudMediaDownload', { hash, identity })).toMatchObject({
      code: 'MEDIA_NOT_IN_CLOUD',
    });
    expect(await call('cloudMediaUpload', picture())).toEqual({ success: true, registered: false });
    expect(await call('cloudMediaUpload', picture())).toEqual({ success: true, registered: true });

    const [first, second] = await Promise.all([
      call('cloudMediaDownload', { hash, identity }),
      call('cloudMediaDownload', { hash, identity }),
    ]);
    expect(first).toEqual({ success: true, filePath: join(root, 'assets', `${hash}.png`) });
    expect(second).toEqual(first);
    expect(await readFile(join(root, 'assets', `${hash}.png`), 'utf8')).toBe(text);
    expect(await sentTo('/storage/')).toEqual(['PUT', 'GET']);
  });

  test.each([
    ['cut off', { kind: 'drop-in-body' }, /^COS_UNREACHABLE$/],
    ['something else', { kind: 'nonsense' }, /^HASH_MISMATCH$/],
    ['refused', { kind: 'status', status: 403 }, /^COS_403$/],
  ])('a download that is %s leaves no file', async (_, fault, code) => {
    await call('cloudMediaUpload', picture());
    root = await mkdtemp(join(folder, 'root-'));
    await setFault({ path: '/storage/', times: 1, ...fault });
    expect(await call('cloudMediaDownload', { hash, identity })).toMatchObject({
      success: false,
      code: expect.stringMatching(code),
    });
    expect(await assets()).toEqual([]);
  });

  test('a file that has changed, a missing one and a missing root are told apart', async () => {
    const other = await sha256Hex(Buffer.from('before the change'));
    expect(await call('cloudMediaUpload', { ...picture(), hash: other })).toMatchObject({
      code: 'HASH_MISMATCH',
    });
    const lost = { ...picture(), filePath: join(folder, 'lost.png') };
    expect(await call('cloudMediaUpload', lost)).toMatchObject({ code: 'ENOENT' });
    expect(await call('cloudMediaHash', lost.filePath)).toMatchObject({ code: 'ENOENT' });
    root = '';
    expect(await call('cloudMediaDownload', { hash, identity })).toMatchObject({
      code: 'STORAGE_ROOT_UNSET',
    });
  });

  test('a rejected token and requests of the wrong shape say so', async () => {
    sandbox.site.systemTokens = {};
    expect(await call('cloudMediaUpload', picture())).toMatchObject({ code: 'INTROSPECT_REJECTED' });
    const answers = await Promise.all([
      call('cloudMediaDownload', { hash: 'A'.repeat(64), identity }),
      call('cloudMediaUpload', { ...picture(), identity: { ...identity, authToken: '' } }),
      call('cloudMediaHash', ''),
    ]);
    expect(answers.map(answer => !answer.success && answer.code)).toEqual(Array(3).fill('INVALID_PARAMS'));
  });
});

describe('cloud projects', () => {
  const key = 'users/1001/projects/a.json.gz';
  const content = JSON.stringify({ name: '片头', nodes: Array(50).fill('同样的内容') });
  const write = (more = {}) =>
    call('cloudProjectWrite', { key, content, identity, maxBytes: 100_000, ...more });

  test('a body is kept compressed, up to exactly the limit', async () => {
    const written = await write();
    const size = written.success ? written.size : 0;
    expect(size).toBeLessThan(content.length / 2);
    expect(await call('cloudProjectRead', { bodyKey: key, identity })).toEqual({
      success: true,
      data: content,
    });
    expect((await write({ maxBytes: size })).success).toBe(true);
    expect(await write({ maxBytes: size - 1 })).toMatchObject({ code: 'PROJECT_BODY_TOO_LARGE' });
  });

  test.each(['users/1002/projects/a', 'users/1001/../1002/a', 'users/10011/a', 'users/1001/'])(
    'nobody writes to %s in another account’s area',
    async foreign => {
      expect(await write({ key: foreign })).toMatchObject({ code: 'INVALID_PARAMS' });
      expect(await call('cloudProjectRead', { bodyKey: foreign, identity })).toMatchObject({
        code: 'INVALID_PARAMS',
      });
    },
  );

  test('a damaged body says so', async () => {
    await write();
    await setFault({ path: '/storage/', kind: 'nonsense', times: 1 });
    expect(await call('cloudProjectRead', { bodyKey: key, identity })).toMatchObject({
      code: 'BODY_CORRUPT',
    });
  });
});

test('no key, token or signing secret reaches the log', async () => {
  const lines: string[] = [];
  const stop = addLogSink((...line) => lines.push(line.join(' ')));
  await setFault({ path: '/storage/', kind: 'status', status: 500, times: 1 });
  sandbox.site.adminClockOffsetSec = -4000;
  await call('cloudMediaDownload', { hash: 'a'.repeat(64), identity });
  await call('cloudProjectRead', { bodyKey: 'users/1001/a', identity });
  stop();
  expect(lines.join('\n')).toContain('TIMESTAMP_SKEW');
  expect(lines.join('\n')).not.toMatch(/sk-key|sandbox-signing-secret|Bearer/);
});
