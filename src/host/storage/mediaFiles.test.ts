import { chmod, open, readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { runFfmpeg } from '@sandbox/media/ffmpeg';
import { startSandbox } from '@sandbox/server';
import { callHost } from '@tests/builders/hostChannels';
import { openHostFiles } from '@tests/builders/hostFiles';
import { afterAll, expect, test, vi } from 'vitest';
import { sha256Hex } from '@/common/contentHash';
import type { Caller } from '../channels';
import { listMp4Boxes, remuxFaststart } from './faststart';
import { registerMediaFileHandlers } from './mediaFileHandlers';

const sandbox = await startSandbox();
afterAll(sandbox.stop);
const download = (name: string) => `${sandbox.address}/downloads/${name}`;

async function openMediaFiles(desktop = {}) {
  const files = await openHostFiles(desktop);
  const progress: unknown[] = [];
  const page: Caller = {
    id: 'page',
    push: (_, ...report) => void progress.push(...report),
    onGone: () => () => {},
  };
  return {
    ...files,
    progress,
    call: callHost(channels => registerMediaFileHandlers(channels, files.services), page),
  };
}

test.each(['plain', 'slow', 'redirected', 'elsewhere'])('a %s download is saved with its hash', async way => {
  const { call, root } = await openMediaFiles();
  const headers = way === 'elsewhere' ? { Authorization: 'Bearer gateway-key' } : undefined;

  const saved = await call('saveImage', {
    filename: 'a.png',
    dataUrl: download(`${way}/sample.png`),
    headers,
  });

  const bytes = await readFile(join(root, 'images', 'a.png'));
  expect(saved).toEqual({
    success: true,
    path: join(root, 'images', 'a.png'),
    hash: await sha256Hex(bytes),
    size: bytes.length,
    mimeType: 'image/png',
  });
});

test.each([
  ['truncated/sample.png', '下载中断'],
  ['cut-off/sample.png', '下载中断'],
  ['refused/sample.png', 'Failed to download video: HTTP 403'],
  ['web-page/sample.png', '下载到的不是素材文件'],
  ['redirected/sample.png?times=6', 'Failed to download video: HTTP 302'],
])('%s leaves no file, and the one of that name as it was', async (address, message) => {
  const { call, root, put } = await openMediaFiles();
  await put('root/images/old.png', 'old');
  for (const filename of ['new.png', 'old.png']) {
    const answer = await call('saveImage', { filename, dataUrl: download(address) });
    expect(answer).toEqual({ success: false, error: expect.stringContaining(message) });
  }
  expect(await readdir(join(root, 'images'))).toEqual(['old.png']);
  expect(await readFile(join(root, 'images', 'old.png'), 'utf8')).toBe('old');
});

test('the index of a saved video moves to its front, with every track, and the answer is of the new file', async () => {
  const { call, root } = await openMediaFiles();
  const tracks = ['-f', 'lavfi', '-i', 'testsrc=d=1:s=64x64', '-f', 'lavfi', '-i', 'sine=d=1'];
  const late = await runFfmpeg([...tracks, '-map', '0', '-map', '1', '-map', '1'], 'late.mov');

  const saved = await call('saveVideo', { filename: 'a.mov', bytes: late });

  const path = join(root, 'videos', 'a.mov');
  const bytes = await readFile(path);
  const boxes = await listMp4Boxes(path);
  expect(boxes.indexOf('moov')).toBeLessThan(boxes.indexOf('mdat'));
  expect(bytes.toString('latin1').split('trak')).toHaveLength(4);
  expect(saved).toMatchObject({ success: true, hash: await sha256Hex(bytes), size: bytes.length });

  const again = await call('saveVideo', { filename: 'b.mov', bytes });
  expect(again).toMatchObject({ hash: await sha256Hex(bytes) });
  expect(await readdir(join(root, 'videos'))).toEqual(['a.mov', 'b.mov']);
});

test('media without usable bytes are refused by name', async () => {
  const { call } = await openMediaFiles();
  const errors = await Promise.all([
    call('saveVideo', { filename: 'a.mp4', bytes: new Uint8Array() }),
    call('saveImage', { filename: 'a.png', dataUrl: 'blob:http://x/1' }),
    call('saveAudio', { filename: 'a.mp3', audioUrl: download('redirected/sample.mp3') }),
    call('saveAudio', { filename: 'a.mp3', dataUrl: 'data:text/html;base64,AAAA' }),
    call('saveAudio', { filename: 'a.mp3' }),
  ]);
  expect(errors.map(({ error }) => error)).toEqual([
    'Unsupported data URL format',
    'Blob URLs need to be converted in renderer process',
    'Failed to download audio: HTTP 302',
    'Invalid audio data URL format',
    'Either dataUrl or audioUrl must be provided',
  ]);
});

test('a picture is called what its bytes are, however it comes and whatever name it was given', async () => {
  const { call, root } = await openMediaFiles();
  const jpeg = await runFfmpeg(['-f', 'lavfi', '-i', 'color=red:s=64x64', '-frames:v', '1'], 'a.jpg');
  const dataUrl = `data:image/png;base64,${Buffer.from(jpeg).toString('base64')}`;
  const made = [{ buffer: jpeg }, { dataUrl }, { dataUrl: download('plain/sample.png') }];
  const saved = await Promise.all(
    made.map((source, place) => call('saveImage', { filename: `${place}.webp`, ...source })),
  );
  expect(saved.map(({ path }) => path)).toEqual(
    ['0.jpg', '1.jpg', '2.png'].map(name => join(root, 'images', name)),
  );
  expect((await readdir(join(root, 'images'))).sort()).toEqual(['0.jpg', '1.jpg', '2.png']);
});

test.each([
  ['climbs out of its folder', '../../../evil/..\\a.png', 'a.png'],
  ['is as long as a disk allows', `${'夜'.repeat(83)}.png`, `${'夜'.repeat(83)}.png`],
])('a file name that %s', async (_, filename, kept) => {
  const { call, root } = await openMediaFiles();
  const saved = await call('saveImage', { filename, dataUrl: 'data:image/png;base64,AAAA' });
  expect(saved).toMatchObject({ success: true, path: join(root, 'images', kept) });
});

test('audio is kept with its description, whose own fields can not be replaced', async () => {
  const { call, root } = await openMediaFiles();
  const saved = await call('saveAudioWithMetadata', {
    buffer: new Uint8Array([1]),
    filename: 'a.mp3',
    hash: 'h',
    metadata: { voice: 'Lin', hash: 'other', filePath: '/elsewhere' },
  });
  const metadataPath = join(root, 'audio', 'a.mp3.json');
  expect(saved).toMatchObject({ success: true, metadataPath });
  expect(JSON.parse(await readFile(metadataPath, 'utf8'))).toEqual({
    filename: 'a.mp3',
    hash: 'other',
    voice: 'Lin',
    savedAt: expect.any(String),
    filePath: join(root, 'audio', 'a.mp3'),
  });
});

test('an imported file gets a new name in the folder of its kind, and the page hears how far it is', async () => {
  const { call, put, root, progress } = await openMediaFiles();
  const sourcePath = await put('camera/clip.MKV', 'not really a film');
  await chmod(sourcePath, 0o444);
  const request = { sourcePath, filename: 'clip.MKV', rootPath: root, progressToken: 't' };

  const { path = '' } = await call('copyFileToProject', request);

  expect(path).toMatch(/videos.\d{13}-\w+\.mkv$/);
  expect(await readFile(path, 'utf8')).toBe('not really a film');
  // Nobody but root could finish a copy that is write-protected.
  expect((await stat(path)).mode & 0o200).toBe(0o200);
  expect(progress).toEqual([
    { token: 't', phase: 'copy', done: 17, total: 17, final: true },
    { token: 't', phase: 'remux', done: 0, total: 17, final: true },
  ]);
  expect(await call('copyFileToProject', { ...request, rootPath: '' })).toMatchObject({ success: false });
  const missing = await call('copyFileToProject', { ...request, sourcePath: '/gone.png' });
  expect(missing.error).toBe('源文件不存在: /gone.png');
});

test('an asset is copied to where the user wants it', async () => {
  const chooseSaveFile = vi.fn<(caller: object, options: object) => Promise<string | undefined>>();
  const { call, put, folder, paths } = await openMediaFiles({ chooseSaveFile });
  const source = await put('root/images/a.png');
  chooseSaveFile.mockResolvedValue(join(folder, 'copy.png'));

  expect(await call('downloadAsset', { url: `asset://${source}`, fileName: '日/夜.png' })).toEqual({
    success: true,
  });
  expect(await readFile(join(folder, 'copy.png'), 'utf8')).toBe('root/images/a.png');
  expect(chooseSaveFile.mock.calls[0]?.[1]).toMatchObject({
    suggestedPath: join(paths.downloads, '日_夜.png'),
  });
  expect(await call('downloadAsset', { url: 'asset:///gone.png' })).toMatchObject({ success: false });
  chooseSaveFile.mockResolvedValue(undefined);
  expect(await call('downloadAsset', { url: `asset://${source}` })).toEqual({
    success: true,
    cancelled: true,
  });
  chooseSaveFile.mockResolvedValue(join(folder, 'copy.png', 'below a file.png'));
  expect(await call('downloadAsset', { url: `asset://${source}` })).toMatchObject({ success: false });
});

test('a playlist under a film’s name never gets the film that it names', async () => {
  const { put } = await openMediaFiles();
  await put('private.ts', await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc=s=64x64:d=0.2'], 'private.ts'));
  const lines = ['#EXTM3U', '#EXT-X-TARGETDURATION:1', '#EXTINF:1,', 'private.ts', '#EXT-X-ENDLIST', ''];
  const path = await put('trap.mp4', lines.join('\n'));
  // Read as a film, its first box is as large as its first letters say. What follows looks like one with its index last.
  const trap = await open(path, 'r+');
  await trap.write(
    Buffer.from('\0\0\0\x08mdat\0\0\0\x08moov', 'latin1'),
    0,
    16,
    Buffer.from('#EXT').readUInt32BE(),
  );
  await trap.close();
  expect(await remuxFaststart(path, () => 'ffmpeg')).toBe(false);
});
