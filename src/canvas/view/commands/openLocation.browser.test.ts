/*
 * Runs `openLocalLocation` on a one-node canvas over a desktop bridge on which just three files
 * exist. Shown paths and toast messages land in one list, in the order they happen, so a case can
 * check what the user gets whichever route the command took. The bridge and the toast listener are
 * taken down when each test finishes.
 */
import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import type { CanvasNodeData } from '@/canvas/model/records';
import { onWindowEvent } from '@/common/windowEvents';
import { openLocalLocation } from './openLocation';

const hash = 'a'.repeat(64);
/**
 * The third name holds a percent sign, a space and a non-ASCII letter. Its URL writes the sign as
 * `%25`, so it is found only if the URL is decoded exactly once.
 */
const [moved, cached, odd] = ['/root/images/moved.png', `/cache/${hash}.webp`, '/root/100% 猫.png'];

async function locate(data: CanvasNodeData): Promise<string[]> {
  const outcomes: string[] = [];
  const exists = (path: string) => [moved, cached, odd].includes(path);
  const desktop = enterDesktop({
    platform: 'linux',
    checkFileExists: async (path: string) => exists(path),
    getAssetCacheDir: async () => ({ success: true, cacheDir: '/cache' }),
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
    findFileByHash: async (_: string, folder: string) => ({ success: folder === 'images', path: moved }),
    async showItemInFolder(path: string) {
      // A failed attempt leaves no trace here, so the test of the moved file sees one entry
      // although two paths are tried.
      if (exists(path)) outcomes.push(path);
      return { success: exists(path), error: 'File does not exist' };
    },
  } as object);
  onTestFinished(desktop.leave);
  onTestFinished(onWindowEvent('global-toast', ({ message }) => outcomes.push(message)));
  installCanvas({ nodes: [node('a', data)] });
  await openLocalLocation('a', data);
  return outcomes;
}

test.each<[string, CanvasNodeData, string]>([
  ['a bare hash', { image: `asset://${hash}` }, cached],
  ['what was made in a browser', { image: `asset://${hash}`, localFilePath: hash }, cached],
  ['an encoded path', { panoramaSource: 'asset:///root/100%25 猫.png' }, odd],
  [
    'the shown one of several',
    { images: ['asset:///a', `asset://${moved}`], selectedImageIndex: 7, localFilePath: odd },
    moved,
  ],
  ['a deleted file', { images: [], video: 'asset:///gone', localFilePath: '/gone' }, '文件已不在磁盘上'],
  ['a web address', { image: 'https://example.com/a.png' }, '远程文件'],
  ['an embedded sound', { audio: 'data:audio/mp3,' }, '这段音频存在项目数据里'],
])('the location of %s', async (_, data, outcome) => {
  // The list must hold exactly one entry: a toast on top of a shown file would fail the case.
  expect(await locate(data)).toEqual([expect.stringContaining(outcome)]);
});

test('a file that has moved is found by its hash, and remembered', async () => {
  expect(await locate({ image: 'asset:///gone', localFilePath: '/gone', hash })).toEqual([moved]);
  expect(openDocument.node('a')?.data.localFilePath).toBe(moved);
});
