import { expect, test } from 'vitest';
import { createWorkbenchBridgeHost } from './bridgeHost';

const { handleMessage } = createWorkbenchBridgeHost({
  listAssets: () => ({ assets: [] }),
  fetchAssetBytes: () => Promise.reject('x'),
  deliverExport: () => ({}),
});
const ask = (method: unknown, params?: unknown) => handleMessage({ kind: 'req', id: 3, method, params });
const cut = {
  bytes: new Blob(['a']),
  filename: 'a.mp4',
  mimeType: 'video/mp4',
  destinations: { canvas: true },
};

test('only requests are answered, under their id', async () => {
  for (const frame of [null, [], 'req', { kind: 'res', id: 1 }])
    expect(await handleMessage(frame)).toBeUndefined();
  expect(await handleMessage({ kind: 'req', id: '7', method: 'foo' })).toMatchObject({ id: -1 });
  expect(await ask('assets.list', null)).toEqual({ kind: 'res', id: 3, ok: true, result: { assets: [] } });
  expect(await ask('export.deliver', cut)).toMatchObject({ ok: true });
});

test.each([
  [42, {}, 'UNKNOWN_METHOD', '未知方法：42'],
  ['constructor', {}, 'UNKNOWN_METHOD', '未知方法：constructor'],
  ['jianying.getRoot', {}, 'UNKNOWN_METHOD', '未处理的方法'],
  ['assets.fetch', [], 'BAD_PARAMS', 'assets.fetch 的 params 必须是对象'],
  ['assets.fetch', { id: 'a' }, 'HOST_ERROR', 'x'],
  ['transcribe', { bytes: new ArrayBuffer(0) }, 'BAD_PARAMS', 'bytes 不能为空'],
  ['export.deliver', { ...cut, durationMs: Number.NaN }, 'BAD_PARAMS', 'durationMs'],
  ['export.deliver', { ...cut, destinations: { canvas: false } }, 'BAD_PARAMS', '至少要有一个目的地'],
  [
    'export.deliver',
    { ...cut, destinations: { canvas: true, devicePath: '' } },
    'BAD_PARAMS',
    'devicePath 给了',
  ],
])('%s with %j is refused', async (method, params, code, message) => {
  expect(await ask(method, params)).toMatchObject({
    ok: false,
    error: { code, message: expect.stringContaining(message) },
  });
});
