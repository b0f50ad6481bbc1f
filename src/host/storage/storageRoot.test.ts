import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { callHost } from '@tests/builders/hostChannels';
import { openHostFiles } from '@tests/builders/hostFiles';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import type { HostServices } from '../services';
import { registerAssetStoreHandlers } from './assetStoreHandlers';
import { createHostStorage } from './hostStorage';
import { registerMediaFileHandlers } from './mediaFileHandlers';
import { registerProjectFileHandlers } from './projectFileHandlers';
import { createRootWatch, markerOf } from './rootPresence';
import { registerStorageHandlers } from './storageHandlers';

/**
 * emptyBrowserCache does nothing here, so whatever clearCache removes is removed by the handler
 * itself.
 */
async function openStorage() {
  const openPath = vi.fn();
  const files = await openHostFiles({ openPath, emptyBrowserCache: async () => {} });
  const call = callHost(channels => {
    registerStorageHandlers(channels, files.services);
    registerAssetStoreHandlers(channels, files.services);
  });
  return { ...files, call, openPath };
}

test('the chosen root is remembered; one that can not be used changes nothing', async () => {
  const { call, paths, root, put, folder } = await openStorage();
  const file = await put('a plain file');
  await mkdir(join(paths.install, 'data'));
  // A release unpacked below the user data counts as an installation too, as the fifth row
  // expects.
  await mkdir(join(paths.userData, 'releases', '2.0.0'), { recursive: true });
  const chosen = join(folder, 'chosen');
  await mkdir(chosen);
  // The rows reach different checks of the handler. `/proc/self` is a real folder on Linux in
  // which even an administrator can create nothing, so it passes every check but the trial write.
  // The last row pins the whole tail of the message, with the chosen path and the installation.
  const errors: [string, string][] = [
    ['  ', '存储路径不能为空'],
    [join(folder, 'gone'), '存储路径不存在: '],
    [file, '存储路径不是文件夹：'],
    ['/proc/self', '存储路径无法写入：'],
    [join(paths.userData, 'releases', '2.0.0'), '不能将存储路径设置为应用安装目录！'],
    [paths.install, '不能将存储路径设置为应用安装目录！'],
    [join(paths.install, 'data'), `\n\n当前路径: ${join(paths.install, 'data')}\n安装目录: ${paths.install}`],
  ];
  for (const [rootPath, error] of errors) {
    const answer = await call('setStorageConfig', { rootPath });
    expect(answer).toEqual({ success: false, error: expect.stringContaining(error) });
  }
  // After seven refusals the root is unchanged, and none of the refused folders was noted as a
  // former one.
  expect(await call('getStorageConfig')).toEqual({ success: true, rootPath: root, formerRoots: [] });

  // Lies only in the root that is about to be left; the end of the test looks for it from the new
  // one.
  const stored = join(root, 'assets', `${'c'.repeat(64)}.json`);
  await mkdir(join(root, 'assets'), { recursive: true });
  await writeFile(stored, '{}');
  // It was in use before: of two files of one project the later version counts.
  const [left, older, newer] = ['{"timestamp":2}', '{"timestamp":1}', '{"timestamp":3}'];
  // The values are what the chosen folder holds already; the root being left has timestamp 2 for
  // each name. So `new` (1 against 2) is overwritten, `old` (3 against 2) stays and `trashed` is
  // copied. `projects.index` keeps its 1: timestamps don't decide there.
  const projects = { new: older, old: newer, trashed: undefined, 'projects.index': older };
  for (const [name, there] of Object.entries(projects)) {
    await put(`root/projects/${name}.json`, left);
    if (there) await put(`chosen/projects/${name}.json`, there);
  }
  expect(await call('setStorageConfig', { rootPath: chosen })).toEqual({
    success: true,
    rootPath: chosen,
    hasAllProjects: true,
  });
  const copied = Object.keys(projects).map(name =>
    readFile(join(chosen, 'projects', `${name}.json`), 'utf8'),
  );
  expect(await Promise.all(copied)).toEqual([left, newer, left, older]);
  // Creating a storage reads nothing yet; the root is empty until load.
  const restarted = createHostStorage(paths);
  expect(restarted.getStorageRoot()).toBe('');
  restarted.load();
  expect(restarted.getStorageRoot()).toBe(chosen);

  // Another computer has gone on with what it found there.
  const elsewhere = await put('shared/projects/new.json', '{"timestamp":1,"savedBy":{"other":1}}');
  // The current root holds `new.json` with timestamp 2, against 1 in the shared folder. By time
  // alone it would be overwritten, but `savedBy` names another writer, so it stays and the answer
  // says that not all projects are there.
  expect(await call('setStorageConfig', { rootPath: join(folder, 'shared') })).toMatchObject({
    hasAllProjects: false,
  });
  expect(await readFile(elsewhere, 'utf8')).toContain('other');
  expect(await call('setStorageConfig', { rootPath: chosen })).toMatchObject({ success: true });

  // What lies in the folder that was left is found by its hash and by its path.
  for (const address of [`asset://${'c'.repeat(64)}`, `asset://${stored}`])
    expect(await restarted.resolveLocalMediaPath(address)).toBe(stored);
});

// The usual place is `Tavrel` below the documents. The loop installs the app exactly there and
// then in its parent, so both times that place falls inside the installation and another must be
// offered.
test('without a choice the studio keeps its works beside itself, never inside', async () => {
  const { call, paths, folder } = await openStorage();
  const standard = join(paths.documents, 'Tavrel');
  expect(await call('getDefaultStoragePath')).toEqual({ success: true, defaultPath: standard });
  for (const install of [standard, paths.documents]) {
    const unpacked = { ...paths, install };
    // Only paths and storage are given, since the two handlers called below don't touch `desktop`.
    const services = { paths: unpacked, storage: createHostStorage(unpacked) } as HostServices;
    const callThere = callHost(channels => registerStorageHandlers(channels, services));
    const { defaultPath } = (await callThere('getDefaultStoragePath')) as { defaultPath: string };
    expect(defaultPath).toContain(folder);
    // setStorageConfig refuses anything inside the installation, so its success proves that the
    // offered folder lies outside.
    expect(await callThere('setStorageConfig', { rootPath: defaultPath })).toMatchObject({ success: true });
  }
});

// The first hash is found by its full name in `assets`. The second has only a file in `audio`
// whose name ends in the first 24 digits of the hash, which is enough. The third is nowhere and
// gives undefined.
test('a sound that the cache has lost is found by its hash, or as the copy below a storage root', async () => {
  const { put, storage } = await openStorage();
  const [stored, copied, lost] = ['a', 'b', 'c'].map(digit => digit.repeat(64));
  const files = [
    await put(`root/assets/${stored}.mp3`),
    await put(`root/audio/1735200000000_${'b'.repeat(24)}.mp3`),
    undefined,
  ];
  const found = [stored, copied, lost].map(hash => storage.resolveLocalMediaPath(`asset://${hash}.mp3`));
  expect(await Promise.all(found)).toEqual(files);
});

test('nothing is written where the disk of the storage folder is away', async () => {
  const { folder, root, paths, services, put } = await openHostFiles();
  const call = callHost(channels => {
    registerMediaFileHandlers(channels, services);
    registerProjectFileHandlers(channels, services);
    registerStorageHandlers(channels, services);
  });
  const save = () => call('saveImage', { filename: 'a.png', buffer: new Uint8Array([1]) });
  const project = { projectId: 'film', content: '{}', rootPath: root };
  // Shows that saving works at first, so the failures below come from the missing disk.
  expect(await save()).toMatchObject({ success: true });

  // Its place stays where a disk appears below another folder.
  await rename(root, join(folder, 'unplugged'));
  // An empty folder in the root's place looks like a mount point whose disk is gone.
  await mkdir(root);
  const away = { success: false, error: expect.stringContaining('磁盘没有连接') };
  expect(await save()).toMatchObject(away);
  expect(await call('saveProjectFile', project)).toMatchObject(away);
  expect(await call('checkDirectory', root)).toMatchObject({ accessible: false });
  // Still empty: none of the refused calls left a folder, a file or a marker behind.
  expect(await readdir(root)).toEqual([]);

  // Now even the place is gone, and saving must not create it anew.
  await rm(root, { recursive: true });
  expect(await save()).toMatchObject(away);
  // The disk is back, and saving works again without choosing the root once more.
  await rename(join(folder, 'unplugged'), root);
  expect(await save()).toMatchObject({ success: true });

  // One of an earlier version shows by its files that it is there.
  await rm(markerOf(root));
  // This configuration holds the path alone, with no note that the root was marked. So the new
  // storage may go by the files it finds, here the picture saved above.
  await put('userData/storage-config.json', JSON.stringify({ rootPath: root }));
  const storage = createHostStorage(paths);
  storage.load();
  expect(await storage.presenceOf(root)).toBe('there');
  // The first question left a new marker. With the pictures moved away, that marker is what
  // answers the second.
  await rename(join(root, 'images'), join(folder, 'images'));
  expect(await storage.presenceOf(root)).toBe('there');
});

test('a silent disk holds one thread, however many ask for it', async () => {
  // The promise never settles, so the examination stays open. After 10 ms both callers get
  // `silent`, but the entry is removed only when the examination ends. The third question
  // therefore meets the same entry, and the count stays at one.
  const look = vi.fn(() => new Promise<boolean>(() => {}));
  const presenceOf = createRootWatch({
    isMarked: () => true,
    onMarked: async () => {},
    patienceMs: 10,
    look,
  });
  expect(await Promise.all(['/nas', '/nas'].map(presenceOf))).toEqual(['silent', 'silent']);
  expect(await presenceOf('/nas')).toBe('silent');
  expect(look).toHaveBeenCalledOnce();
});

test('a torn configuration file is reported, and is no reason not to start', async () => {
  const { paths, put } = await openStorage();
  await put('userData/storage-config.json', '{"rootPath": "/ro');
  const storage = createHostStorage(paths);
  // Must not throw on the cut-off JSON. The root stays empty, so getStorageConfig reads the file
  // again and passes the parser's error on.
  storage.load();
  const call = callHost(channels =>
    registerStorageHandlers(channels, { paths, storage, desktop: {} as never }),
  );
  expect(await call('getStorageConfig')).toMatchObject({
    success: false,
    error: expect.stringContaining('JSON'),
  });
});

test('caches are measured and cleared, databases stay', async () => {
  const { call, put, paths } = await openStorage();
  await put('browserProfile/Default/Cache/deep/a', 'x'.repeat(1000));
  // A modification time of 0 makes the file older than this process, without which clearCache
  // would spare it.
  await utimes(await put('userData/temp/b', 'x'.repeat(500)), 0, 0);
  const database = await put('browserProfile/Default/IndexedDB/db', 'x'.repeat(100));

  // Two cache files of 1000 and 500 bytes make 1500; with the database's 100 the total is 1600,
  // shown as 1.6 KB.
  expect(await call('getStorageInfo')).toMatchObject({
    path: paths.userData,
    coreDataSize: 100,
    cacheSize: 1500,
    cacheFileCount: 2,
    totalSizeFormatted: '1.6 KB',
  });
  // Written after the process began, so it must survive. It is counted before and after alike:
  // three files less one make two deleted, and its own size cancels out.
  const inUse = await put('userData/temp/vectors/c');
  expect(await call('clearCache')).toEqual({
    success: true,
    freedSpace: 1500,
    freedSpaceFormatted: '1.5 KB',
    deletedFiles: 2,
  });
  expect(await call('clearCache')).toMatchObject({ freedSpace: 0, deletedFiles: 0 });
  expect([database, inUse].map(path => existsSync(path))).toEqual([true, true]);
  expect(await call('getDirectorySize', '/gone')).toEqual({
    success: false,
    error: 'Directory does not exist',
    size: 0,
    fileCount: 0,
  });
});

test('bytes are stored once under their hash, and a name that leads elsewhere is refused', async () => {
  const { call, root, put } = await openStorage();
  const hash = 'c'.repeat(64);
  const asset = { buffer: new Uint8Array([1, 2, 3]), hash, extension: 'png' };
  // A file under this hash exists already, but with other content. Saving must replace it rather
  // than trust the name.
  const path = await put(`root/assets/${hash}.png`, 'cut off');

  expect(await call('saveAssetFile', { ...asset, rootPath: root })).toEqual({ success: true, path });
  expect([...(await readFile(path))]).toEqual([1, 2, 3]);
  expect(await call('readAssetFile', `asset://${hash}`)).toMatchObject({
    success: true,
    mimeType: 'image/png',
  });
  // The cache takes names that aren't hashes, as long as they lead nowhere else.
  expect(await call('saveAssetCache', { ...asset, hash: 'temp_1' })).toMatchObject({ success: true });

  // Four bad names: climbing out through the hash, climbing out through the extension, a Windows
  // drive prefix, and nothing at all. The store and the cache must both refuse them.
  for (const name of [
    { hash: '../../evil' },
    { extension: 'png/../../../evil' },
    { hash: 'C:evil' },
    { hash: '' },
  ]) {
    const answer = await call('saveAssetFile', { ...asset, ...name, rootPath: root });
    expect(answer.error).toContain('Invalid asset name');
    expect(await call('saveAssetCache', { ...asset, ...name })).toMatchObject({ success: false });
  }
});

test('a page learns which of its media are here', async () => {
  const { call, put, folder } = await openStorage();
  const path = await put('root/images/a.png');
  // In order: a path that exists, one that doesn't, a web address, a hash found nowhere and a hash
  // in the cache. A missing path is a plain false, while the web address and the unknown hash give
  // null.
  const addresses = [
    `asset://${path}`,
    `asset://${folder}/gone.png`,
    'https://x/a.png',
    `asset://${'d'.repeat(64)}`,
    `asset://${'e'.repeat(64)}`,
  ];
  await put(`userData/assets/cache/${'e'.repeat(64)}.webp`);
  expect(await call('checkAssetFiles', addresses)).toEqual([true, false, null, null, true]);
  expect((await call('readAssetFile', addresses[3] as string)).error).toBe(
    'Asset not found for hash: dddddddddddd…（尚未从云端下载）',
  );
  expect(await call('checkAssetFile', '/gone')).toEqual({ success: true, exists: false, size: 0 });
});

test('a thumbnail stands upright and fits; a small picture keeps its bytes', async () => {
  const { call } = await openStorage();
  // Orientation 6 means a quarter turn, so the 400 by 200 picture stands upright as 200 by 400.
  // Fitted into 100 it becomes 50 by 100; ignoring the orientation would give 100 by 50.
  const picture = sharp({ create: { width: 400, height: 200, channels: 3, background: 'red' } });
  const lying = await picture.withMetadata({ orientation: 6 }).jpeg().toBuffer();

  const { dataUrl = '' } = await call('generateThumbnail', { buffer: lying, maxSize: 100 });
  const thumbnail = Buffer.from(dataUrl.replace('data:image/jpeg;base64,', ''), 'base64');
  expect(await sharp(thumbnail).metadata()).toMatchObject({ width: 50, height: 100 });

  // Without `maxSize` this picture counts as small. It comes back byte for byte, not encoded
  // again.
  const kept = await call('generateThumbnail', { buffer: lying, mime: 'image/jpeg' });
  expect(kept.dataUrl).toBe(`data:image/jpeg;base64,${lying.toString('base64')}`);
  // One byte is no picture; the answer is a fixed code instead of the decoder's own message.
  const nonsense = await call('generateThumbnail', { buffer: new Uint8Array([1]) });
  expect(nonsense).toEqual({ success: false, error: 'unsupported-format' });
});
