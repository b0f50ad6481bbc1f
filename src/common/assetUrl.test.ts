import { expect, test } from 'vitest';
import { assetHashOf, canonicalAssetUrl, isLocalAssetUrl, toAssetUrl, toPlatformFilePath } from './assetUrl';

const hash = 'ab'.repeat(32);

test.each([
  ['linux', '/home/anna/图 1.png', 'asset:///home/anna/图 1.png'],
  ['linux', '/media/A#1/100%/why?/a.png', 'asset:///media/A%231/100%25/why%3F/a.png'],
  ['win32', 'C:\\media\\a.png', 'asset:///C:/media/a.png'],
  ['win32', 'D:\\100%\\a%20b.png', 'asset:///D:/100%25/a%2520b.png'],
  ['win32', '\\\\nas\\media\\a.png', 'asset:////nas/media/a.png'],
])('on %s, %s becomes an asset URL and is found again', (platform, path, url) => {
  expect(toAssetUrl(path)).toBe(url);
  expect(toPlatformFilePath(url, platform)).toBe(path);
});

test('a URL that earlier versions wrote without encoding is read as it stands', () => {
  expect(toPlatformFilePath('asset:///media/100%/a.png', 'linux')).toBe('/media/100%/a.png');
});

test('content addresses are told from paths, with and without an extension', () => {
  expect(toAssetUrl(hash)).toBe(`asset://${hash}`);
  expect(assetHashOf(`asset://${hash}.png`)).toBe(hash);
  expect(assetHashOf(`asset:///media/${hash}.png`)).toBeUndefined();
  expect(canonicalAssetUrl(`asset://${hash}.png`)).toBe(`asset://${hash}`);
  expect(canonicalAssetUrl('https://a.example/b.png')).toBe('https://a.example/b.png');
});

test.each([
  [`asset://${hash}`, true],
  ['asset:///home/a.png', true],
  ['asset://https%3A%2F%2Fa.example%2Fb.png', false],
  ['asset://https://a.example/b.png', false],
  ['asset:data:image/png;base64,AAAA', false],
  ['asset://', false],
  ['https://a.example/b.png', false],
])('%s names a stored file: %s', (url, isLocal) => {
  expect(isLocalAssetUrl(url)).toBe(isLocal);
});
