import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, test, vi } from 'vitest';
import { persistLibraryMedia, persistMediaBytes, type StoredMediaKind } from './persistMedia';

const bytes = new Uint8Array([1, 2, 3]);
const hash = '039058c6f2c0cb492c533b0a4d14ef77cc0f78abccced5287d84a1a2011cfb81';

const saveAssetCache = vi.fn(async ({ hash, extension }: { hash: string; extension: string }) => ({
  success: true as const,
  path: `/cache/${hash}.${extension}`,
}));

test.each<[StoredMediaKind, string, string, string]>([
  ['image', 'image/png', '', 'png'],
  ['image', 'image/jpeg; charset=binary', '', 'jpg'],
  ['image', 'image/svg+xml', '', 'svg'],
  ['video', 'application/octet-stream', 'https://a.example/clip.mov?x=1', 'mov'],
  ['image', '', '/a/b.JPEG', 'jpg'],
  ['video', '', 'clip', 'mp4'],
  ['audio', 'audio/webm;codecs=opus', '', 'webm'],
  ['audio', 'audio/x-unheard-of', '', 'mp3'],
  ['image', 'text/html', 'a.exe', 'png'],
])('%s bytes of type "%s" from "%s" are stored as .%s', async (kind, mimeType, source, extension) => {
  enterDesktop({ saveAssetCache });
  expect(await persistMediaBytes(bytes, kind, mimeType, source)).toEqual({
    url: `asset://${hash}.${extension}`,
    localPath: `/cache/${hash}.${extension}`,
  });
});

test('an edition that answers the bare hash gets a URL without extension', async () => {
  enterDesktop({ saveAssetCache: async asset => ({ success: true, path: asset.hash }) });
  expect(await persistMediaBytes(bytes, 'image', 'image/png')).toEqual({ url: `asset://${hash}` });
});

test('media are fetched from wherever they are; what can not be had or written fails with its reason', async () => {
  enterDesktop({
    saveAssetCache,
    proxyFetch: async url =>
      url.endsWith('gone') ? { success: false } : { success: true, buffer: bytes, contentType: 'image/webp' },
    readAssetFile: async () => ({ success: true, buffer: bytes, mimeType: 'image/gif' }),
  });
  expect(await persistLibraryMedia('asset:///a.png', 'image')).toBe('asset:///a.png');
  expect(await persistLibraryMedia('https://a.example/x', 'image')).toBe(`asset://${hash}.webp`);
  expect(await persistLibraryMedia('C:\\a.gif', 'image')).toBe(`asset://${hash}.gif`);
  expect(await persistLibraryMedia('data:image/png;base64,AQID', 'image')).toBe(`asset://${hash}.png`);
  await expect(persistLibraryMedia('https://a.example/gone', 'image')).rejects.toThrow(
    '远程媒体下载失败，链接可能已过期',
  );
  await expect(persistLibraryMedia('ftp://a.example/b.png', 'image')).rejects.toThrow(
    '不支持的媒体地址: ftp://a.example/b.png',
  );
  saveAssetCache.mockResolvedValueOnce({ success: false } as never);
  await expect(persistMediaBytes(bytes, 'image', 'image/png')).rejects.toThrow('资产缓存写入失败');
});
