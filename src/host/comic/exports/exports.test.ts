import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { openHostFiles } from '@tests/builders/hostFiles';
import { startService } from '@tests/builders/service';
import { TextWriter, Uint8ArrayReader, Uint8ArrayWriter, ZipReader } from '@zip.js/zip.js';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { ExportedPage } from '@/common/bridge/comicApi';
import { sniffImageType } from '@/common/imageType';
import { type Caller, createChannels } from '../../channels';
import type { Installation } from '../../installation';
import { registerComicExportHandlers } from './exports';

const caller: Caller = { id: 'page', push: () => {}, onGone: () => () => {} };

const picture = (format: 'jpeg' | 'png' | 'webp') =>
  sharp({ create: { width: 6, height: 8, channels: 3, background: 'teal' } })
    .toFormat(format)
    .toBuffer();

/** A machine whose user saves everything in one folder. */
async function openExports(accountSite = 'https://own.example') {
  const files = await openHostFiles({
    chooseSaveFile: async (_, { suggestedPath = '' }) =>
      join(files.folder, suggestedPath.split('/').pop() ?? ''),
    chooseFolder: async () => files.folder,
  });
  const channels = createChannels();
  registerComicExportHandlers(channels, {
    ...files.services,
    installation: { accountSite } as Installation,
  });
  const call = (channel: string, request: object) =>
    channels.call(caller, `comic:${channel}`, [request]) as Promise<Record<string, unknown>>;
  return {
    ...files,
    call,
    project: (pages: ExportedPage[], mode?: string) =>
      call('exportProject', { comic: { meta: { title: '海 边' }, pages }, projectName: '海边 !', mode }),
  };
}

async function entriesOf(path: unknown) {
  const entries = await new ZipReader(new Uint8ArrayReader(await readFile(String(path)))).getEntries();
  const files = entries.filter(entry => !entry.directory);
  return new Map(files.map(entry => [entry.filename, entry]));
}

test('the archive holds the comic, every page and its picture as PNG', async () => {
  const { put, project } = await openExports();
  const jpeg = await put('页.jpg', await picture('jpeg'));
  const webp = `data:image/webp;base64,${(await picture('webp')).toString('base64')}`;
  const pages = [
    { pageNo: 3, image: jpeg, storyboard: '灯塔' },
    { pageNo: 3, image: '  ' },
    { image: webp },
    { pageNo: 1 },
  ];
  const answer = await project(pages);
  expect(answer).toMatchObject({ success: true, pageCount: 4, imageCount: 2 });
  expect(answer.filePath).toMatch(/\/project_海边__\.zip$/);
  const entries = await entriesOf(answer.filePath);
  expect([...entries.keys()]).toEqual([
    'project.json',
    'pages/page_1.json',
    'pages/page_2.json',
    'pages/page_3.json',
    'images/page_3.png',
    'pages/page_4.json',
    'images/page_4.png',
  ]);
  const page = await entries.get('pages/page_3.json')?.getData(new TextWriter());
  expect(JSON.parse(page ?? '')).toEqual(pages[0]);
  for (const name of ['images/page_3.png', 'images/page_4.png']) {
    const bytes = await entries.get(name)?.getData(new Uint8ArrayWriter());
    expect(sniffImageType('', bytes ?? new Uint8Array()).extension).toBe('png');
  }
});

test('a stranger’s comic makes no export read other files or the local network', async () => {
  await using inside = await startService(() => ({ body: 'secret' }));
  await using own = await startService(() => ({ status: 302, headers: { location: inside.address } }));
  const { folder, put, project, call } = await openExports(own.address);
  const key = await put('.ssh/id_rsa', 'PRIVATE KEY');
  const refused: [source: string, why: RegExp][] = [
    [key, /未找到音频文件/],
    [`file://${key}`, /未找到音频文件/],
    [`asset://${encodeURIComponent(key)}`, /未找到音频文件/],
    ['asset://../../.ssh/id_rsa', /不支持的音频引用/],
    [inside.address, /私网、回环/],
    [`${own.address}/redirect`, /私网、回环/],
    ['http://[::1]/a.mp3', /私网、回环/],
    ['http://[::ffff:10.0.0.1]/a.mp3', /私网、回环/],
    ['http://2130706433/a.mp3', /私网、回环/],
    ['http://198.18.0.1/a.mp3', /私网、回环/],
    ['http://a.localhost/a.mp3', /localhost/],
    ['https://me:secret@example.com/a.mp3', /用户名或密码/],
    ['blob:http://x/1', /blob 音频/],
  ];
  for (const [voiceoverAudio, why] of refused) {
    const answer = await project([{ pageNo: 7, voiceoverAudio }], 'voiceover-audio');
    expect(answer, voiceoverAudio).toMatchObject({ success: false, error: expect.stringMatching(why) });
    expect(answer.error).toMatch(/^读取第 7 页配音失败/);
    expect(answer.error).not.toContain('me:secret');
  }
  expect(await project([{ pageNo: 1, image: key }])).toMatchObject({ success: false });
  expect(await call('exportPageImage', { source: `${inside.address}/p.png` })).toMatchObject({
    success: false,
    error: expect.stringMatching(/^远程图片/),
  });
  expect(inside.requests).toEqual([]);
  expect((await readdir(folder)).filter(name => /zip|part/.test(name))).toEqual([]);
});

test('voices keep their own format, from files and from this installation’s services', async () => {
  await using own = await startService(() => ({ body: 'ID3 speech' }));
  const { put, project } = await openExports(own.address);
  const wav = await put('joined.mp3', 'RIFF0000WAVEfmt ');
  const answer = await project(
    [
      { pageNo: 2, voiceoverAudio: wav },
      { pageNo: 1, voiceoverAudio: `${own.address}/voice` },
      { pageNo: 3, voiceoverAudio: 'data:audio/ogg,OggS%00%ff' },
      { pageNo: 4 },
    ],
    'voiceover-audio',
  );
  expect(answer).toMatchObject({ success: true, audioCount: 3 });
  const entries = await entriesOf(answer.filePath);
  expect([...entries.keys()]).toEqual(['page_1.mp3', 'page_2.wav', 'page_3.ogg']);
  expect(await entries.get('page_3.ogg')?.getData(new Uint8ArrayWriter())).toEqual(
    new Uint8Array(Buffer.from('OggS\0\xff', 'latin1')),
  );
});

test('pictures go into a folder, each page by itself, and one page keeps its bytes', async () => {
  const { folder, put, call } = await openExports();
  const [png, jpeg] = [await picture('png'), await picture('jpeg')];
  const title = `第一卷/${'长'.repeat(60)}`;
  const pages = [
    { pageNo: 1, image: await put('a.png', png) },
    { pageNo: 2, image: 'asset:///gone.png' },
    { pageNo: 3, image: await put('c.jpg', jpeg) },
    { pageNo: 4, image: 'data:image/png,plain' },
  ];
  expect(await call('exportPageImages', { comic: { meta: { title }, pages }, pageNos: [1, 2, 4] })).toEqual({
    success: true,
    dirPath: folder,
    imageCount: 1,
    failed: 2,
  });
  const name = `第一卷_${'长'.repeat(36)}_第1页.png`;
  expect(await readFile(join(folder, name))).toEqual(png);
  // Another comic of the same name replaces nothing.
  const other = [{ pageNo: 1, image: pages[2]?.image }];
  await call('exportPageImages', { comic: { meta: { title }, pages: other } });
  expect(await readFile(join(folder, name))).toEqual(png);
  expect(await readFile(join(folder, name.replace('.png', ' (2).png')))).not.toEqual(png);

  const single = { source: pages[2]?.image, defaultName: '页?', buffer: jpeg };
  const saved = await call('exportPageImage', single);
  expect(saved).toMatchObject({ success: true, mimeType: 'image/jpeg' });
  expect(await readFile(join(folder, '页_.jpg'))).toEqual(jpeg);
  const { buffer: _bytes, ...withoutBytes } = single;
  expect(await call('exportPageImage', withoutBytes)).toMatchObject({
    error: '非 HTTP 图片导出缺少可验证的图片字节',
  });
});

test('a BMP becomes a PNG', async () => {
  const { folder, call } = await openExports();
  // One red pixel.
  const header = Buffer.alloc(58);
  header.write('BM');
  for (const [at, value] of [
    [2, 58],
    [10, 54],
    [14, 40],
    [18, 1],
    [22, 1],
    [34, 4],
  ] as const)
    header.writeUInt32LE(value, at);
  header.writeUInt16LE(1, 26);
  header.writeUInt16LE(24, 28);
  header[56] = 255;
  await writeFile(join(folder, 'a.bmp'), header);
  const comic = { pages: [{ pageNo: 1, image: join(folder, 'a.bmp') }] };
  expect(await call('exportPageImages', { comic })).toMatchObject({ imageCount: 1 });
  const { data } = await sharp(join(folder, '漫画_第1页.png')).raw().toBuffer({ resolveWithObject: true });
  expect([...data.subarray(0, 3)]).toEqual([255, 0, 0]);
});
