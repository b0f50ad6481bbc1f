/*
 * Runs the asset, audio and thumbnail managers together on one database that is removed before
 * each test. The desktop is faked, with a set of paths in place of the disk: checks read it and
 * deletions take from it. Emptying the set therefore makes files vanish while their records stay.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { beforeEach, expect, test, vi } from 'vitest';
import { databases, removeDatabase } from '@/common/databases';
import { createDatabaseManager } from '../database/databaseManager';
import { createAssetManager } from './assetManager';
import { createAudioManager } from './audioManager';
import { createThumbnailManager } from './thumbnailManager';

const files = new Set<string>();
/**
 * Answers a path but adds nothing to the set of files.
 */
const saveAssetCache = vi.fn(async ({ hash, extension }: { hash: string; extension: string }) => ({
  success: true as const,
  path: `/cache/${hash}.${extension}`,
}));
const deleteAssetFile = vi.fn(async (path: string) => ({ success: files.delete(path) }));

let database: ReturnType<typeof createDatabaseManager>;
let assets: ReturnType<typeof createAssetManager>;
let audio: ReturnType<typeof createAudioManager>;

beforeEach(async () => {
  // There is no database before the first test. Later the old connection must be closed, since an
  // open one holds up the removal.
  await database?.closeDB();
  await removeDatabase(databases.studio.name);
  database = createDatabaseManager();
  assets = createAssetManager(database);
  audio = createAudioManager({ ...database, assets });
  files.clear();
  saveAssetCache.mockClear();
  enterDesktop({
    platform: 'linux',
    checkFileExists: async path => files.has(path),
    deleteAssetFile,
    saveAssetCache,
  });
});

const create = (path: string, hash = 'h') => {
  // The path has to be there first, or the second caller would find the file gone and replace the
  // record.
  files.add(path);
  return assets.createOrGetAsset(path, hash, 3, 'image/png');
};

test('two callers of one new file share its record', async () => {
  // Neither waits for the other here. The queue for their hash lets the second find the first
  // one's record, which keeps '/a.png'.
  const [first, second] = await Promise.all([create('/a.png'), create('/b.png')]);
  expect([first.isNew, second.isNew]).toEqual([true, false]);
  expect(second.assetId).toBe(first.assetId);
  expect(await assets.findByFilePath('/a.png')).toMatchObject({ refCount: 2 });
  // One decrement more than there are users, to show that the count stops at 0 and the record
  // remains.
  for (const _ of [1, 2, 3]) await assets.decrementRefCount(first.assetId);
  expect(await assets.getAssetMetadata(first.assetId)).toMatchObject({ refCount: 0 });
});

test('a record whose file is gone gives way to a new one', async () => {
  const first = await create('/a.png');
  // Only the files go. The next create with the same hash meets the old record and has to replace
  // it.
  files.clear();
  const second = await create('/b.png');
  expect(second.isNew).toBe(true);
  expect(await assets.getAssetMetadata(first.assetId)).toBeNull();
  expect(await assets.deleteAsset(second.assetId)).toBe(true);
  // '/b.png' was the only path left, so an empty set shows that the file went with its record.
  expect(files.size).toBe(0);
});

test.each([
  [' ', 3, '哈希值不能为空'],
  ['h', 0, '文件大小必须大于0'],
])('a file with hash "%s" and size %i is refused', async (hash, size, message) => {
  // The hash is trimmed before the check, so a blank one is refused like an empty one.
  await expect(assets.createOrGetAsset('/a', hash, size, '')).rejects.toThrow(message);
  expect(await assets.getAllAssets()).toEqual([]);
});

test('audio is stored once under its hash, and its metadata never passes for the file', async () => {
  const url = 'data:audio/x-wav;base64,AAAA';
  const saved = await audio.saveAudioAssetWithMetadata(url, 'voice', { text: '你好' });
  // The name 'voice' has no extension and this call has no name at all, so both go by the type and
  // get the same .wav address.
  expect(await audio.saveAudioAsset(url)).toBe(saved.assetUrl);
  expect(saved.assetUrl).toMatch(/^asset:\/\/[a-f0-9]{64}\.wav$/);
  // In this method a given name decides alone: without an extension it leads to mp3, whatever the
  // type says. In 'a.b/c' the dot belongs to a folder.
  expect(await audio.saveAudioAsset(url, 'voice')).toMatch(/\.mp3$/);
  expect(await audio.saveAudioAsset(url, 'a.b/c')).toMatch(/\.mp3$/);

  const hash = saved.assetUrl.slice(8, 72);
  // The audio row has this hash too, but it isn't the record of a file.
  expect(await assets.findByHash(hash)).toBeNull();
  await create('/voice.wav', hash);
  // Now both rows exist for the hash, and the audio row has to come first.
  expect(await audio.getAudioMetadata(hash)).toMatchObject({ text: '你好', filename: 'voice' });
});

test('audio that could not be written is a failure', async () => {
  saveAssetCache.mockResolvedValueOnce({ success: false, error: 'disk full' } as never);
  await expect(audio.saveAudioAssetWithMetadata('data:audio/mpeg;base64,AAAA', 'a.mp3')).rejects.toThrow(
    '保存音频失败：disk full',
  );
  // The message has the first 20 characters of the address, which end at 'vo'.
  await expect(audio.saveAudioAsset('file:///home/anna/voice.mp3')).rejects.toThrow(
    '保存音频失败：不支持的音频 URL 格式: file:///home/anna/vo...',
  );
});

test('a thumbnail is found by id and by both kinds of asset URL, until thumbnails are cleared', async () => {
  const thumbnails = createThumbnailManager({ ...database, assets });
  const hash = 'ab'.repeat(32);
  // The percent sign in the path has to be written as %25 in the asset URL, which tests the
  // decoding.
  const { assetId } = await create('/media/100%/a.png', hash);
  await thumbnails.saveThumbnail(assetId, 'data:image/jpeg;base64,AAAAAAAA');
  for (const key of [assetId, 'asset:///media/100%25/a.png', `asset://${hash}.png`]) {
    thumbnails.clearThumbnailCacheMap();
    expect(await thumbnails.getThumbnail(key), key).toContain('data:');
  }
  await expect(thumbnails.saveThumbnail(assetId, ' ')).rejects.toThrow('缩略图数据为空');
  // 31 is the length of the whole data URL, its prefix included.
  expect(await thumbnails.clearThumbnailCache()).toEqual({ deletedCount: 1, freedSpace: 31 });
  expect(await thumbnails.getThumbnail(assetId)).toBeNull();

  // As earlier versions have left it.
  await assets.changeAssetMetadata(assetId, () => ({ thumbnail: 'data:image/jpeg;base64,AAAAAAAA' }));
  // A thumbnail inside the asset record itself must be found, measured and cleared too.
  expect([await thumbnails.getThumbnail(assetId), await thumbnails.measureThumbnails()]).toEqual([
    'data:image/jpeg;base64,AAAAAAAA',
    23,
  ]);
  expect(await thumbnails.clearThumbnailCache()).toEqual({ deletedCount: 1, freedSpace: 23 });
});
