/*
 * Calls the system and clipboard handlers by their channel names, as a page would, and checks both
 * the answers and what they leave behind. `openSystem` builds a new host for each test, with real
 * files and a desktop made of mocks. What the clipboard holds is therefore set on the mocks, and
 * what was opened is read from their calls, while reading, writing and removing are checked on the
 * disk.
 */
import { readdir, readFile, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { callHost } from '@tests/builders/hostChannels';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test, vi } from 'vitest';
import { sha256Hex } from '@/common/contentHash';
import { registerClipboardHandlers } from './clipboardHandlers';
import { registerSystemHandlers } from './systemHandlers';

/**
 * Gives the test the mocks as well as the host, so it can change what the desktop answers after
 * the handlers are registered.
 */
async function openSystem() {
  const desktop = {
    openAddress: vi.fn(),
    openPath: vi.fn(),
    revealInFolder: vi.fn(),
    readClipboardImage: vi.fn<() => Promise<Uint8Array | undefined>>(),
    readClipboardFiles: vi.fn(async () => [] as string[]),
    // Fails as it would with no window open. The last test relies on this.
    describeBrowser: () => Promise.reject(new Error('no window')),
  };
  const files = await openHostFiles(desktop);
  const call = callHost(channels => {
    registerSystemHandlers(channels, files.services);
    registerClipboardHandlers(channels, files.services);
  });
  return { ...files, call, desktop };
}

test('links open outside only where they can not start a program', async () => {
  const { call, desktop, put } = await openSystem();
  const film = await put('root/videos/a.mp4');
  const script = await put('root/assets/a.sh');
  // One address for each way out: two of an allowed scheme go to the system, the film to its
  // player, and the script, being no medium, is only shown in its folder.
  const addresses = ['https://x/?q=1', 'mailto:a@b.c', `asset://${film}`, `asset://${script}`];
  for (const address of addresses) expect(await call('openExternal', address)).toEqual({ success: true });
  expect(desktop.openAddress.mock.calls).toEqual([['https://x/?q=1'], ['mailto:a@b.c']]);
  expect(desktop.openPath.mock.calls).toEqual([[film]]);
  expect(desktop.revealInFolder.mock.calls).toEqual([[script]]);

  // The film is one that was opened a moment ago: under `file:` it is the scheme that gets it
  // refused. The share and the empty text are no URLs at all, and the last `asset:` address leads
  // to no file.
  const refused = [
    `file://${film}`,
    '\\\\server\\share',
    'vscode://x',
    'javascript:alert(1)',
    'asset:///gone.mp4',
    '',
  ];
  for (const address of refused)
    expect(await call('openExternal', address)).toMatchObject({ success: false });
  // Still the two calls from the first half, so none of the refused addresses got through.
  expect(desktop.openAddress).toHaveBeenCalledTimes(2);
});

test('files are read, written, found and removed', async () => {
  const { call, put, folder, storage } = await openSystem();
  // The folder 'new' doesn't exist yet, so writing has to make it.
  const note = join(folder, 'new', 'note.txt');
  expect(await call('writeFile', note, '笔记')).toEqual({ success: true });
  expect(await call('readFile', note)).toEqual({ success: true, data: '笔记' });
  expect(await call('readFile', '/gone')).toEqual({ success: false, error: 'File does not exist' });

  // The ending in capitals must still give the type 'audio/wav'.
  const sound = await put('audio/A.WAV', 'sound');
  expect(await call('readBinaryFileAsBase64', sound)).toMatchObject({
    data: 'c291bmQ=',
    mimeType: 'audio/wav',
  });
  const hash = await sha256Hex(new TextEncoder().encode('sound'));
  expect(await call('findFileByHash', folder, 'audio', hash)).toEqual({ success: true, path: sound });
  // Hashes are compared letter by letter, so the same hash in capitals finds nothing.
  expect((await call('findFileByHash', folder, 'audio', hash.toUpperCase())).error).toBe('未找到匹配的文件');
  // Joined as plain text, this path would lead from new/note.txt two steps up and into 'audio',
  // where the file does lie. It must be answered as a missing folder all the same.
  expect((await call('findFileByHash', note, '../../audio', hash)).error).toContain('目录不存在');
  // Holds for one call. The folder is still readable here, so the error can only come from the
  // presence that was reported.
  vi.spyOn(storage, 'presenceOf').mockResolvedValueOnce('silent');
  expect((await call('findFileByHash', folder, 'audio', hash)).error).toContain('磁盘没有连接');

  await put('audio/b');
  await put('audio/inner/c');
  // A.WAV and b are the two that go. The inner folder stays with its file and is named among the
  // errors, yet the call as a whole succeeds.
  expect(await call('emptyDirectory', join(folder, 'audio'))).toEqual({
    success: true,
    deletedCount: 2,
    errors: ['跳过目录: inner'],
  });
  expect(await call('deleteFile', note)).toEqual({ success: true, message: 'File deleted successfully' });
  // Removing what is already gone is a success with another message; only an empty path is an
  // error.
  expect(await call('deleteFile', note)).toEqual({ success: true, message: 'File does not exist' });
  expect(await call('deleteFile', '')).toEqual({ success: false, error: 'Invalid file path' });
});

test('a picture on the clipboard becomes a file, and old ones go', async () => {
  const { call, desktop, put, paths } = await openSystem();
  // The mock has no answer set yet and gives undefined, which stands for a clipboard without a
  // picture.
  expect(await call('readClipboardImage')).toEqual({ success: false, error: '剪贴板中没有图片' });
  // One second after the epoch, and so far beyond the day that a file is kept.
  await utimes(await put('userData/temp/clipboard/clipboard-1.png'), 1, 1);
  desktop.readClipboardImage.mockResolvedValue(new Uint8Array([7]));

  // The path is taken out before comparing, since its name contains the current time.
  const { path = '', ...answer } = await call('readClipboardImage');
  expect(answer).toEqual({ success: true, mimeType: 'image/png' });
  expect([...(await readFile(path))]).toEqual([7]);
  // One file means both that the old one was removed and that the new one was not.
  expect(await readdir(join(paths.userData, 'temp', 'clipboard'))).toHaveLength(1);

  expect(await call('readClipboardFiles')).toEqual({ success: false, paths: [], error: '剪贴板中没有文件' });
  // Lies outside the folder for the application's own pictures, so the filter lets it through.
  desktop.readClipboardFiles.mockResolvedValue(['/a.png']);
  expect(await call('readClipboardFiles')).toEqual({ success: true, paths: ['/a.png'] });
});

test('the machine is described also without a window', async () => {
  const { call } = await openSystem();
  // The browser can't be described here. That must cost no more than the engine's version, which
  // is left empty, and not the whole answer.
  expect(await call('getSystemInfo')).toMatchObject({
    platform: process.platform,
    translated: false,
    engineVersion: '',
  });
});
