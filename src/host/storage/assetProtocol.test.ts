/*
 * Drives the asset handler against real files and checks status, headers and body together. Most
 * tests put a file into one of the stores, ask for it through read, and compare the outcome; read
 * calls the handler and then drains the body into text. The film test puts an HTTP server in front
 * of the handler instead, because memory use depends on how a real connection takes the bytes.
 */
import { chmod, symlink, truncate } from 'node:fs/promises';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Writable } from 'node:stream';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test } from 'vitest';
import { storedForm } from '@/common/assetUrl';
import { type AssetAnswer, registerAssetProtocol } from './assetProtocol';
import { createVectorPictures } from './vectorPictures';

/**
 * Answers undefined when there is no body at all, as with 304 or 416, and an empty string for a
 * body without bytes, so tests can tell the two apart.
 */
async function textOf({ sendBody }: AssetAnswer): Promise<string | undefined> {
  if (!sendBody) return undefined;
  const pieces: Buffer[] = [];
  await sendBody(
    new Writable({
      // As a socket does, it takes the bytes later.
      write(piece, _, done) {
        // The bytes are copied only when the timer fires. A sender that refilled its buffer before
        // done was called would therefore show up as mixed text.
        setTimeout(() => {
          pieces.push(Buffer.from(piece));
          done();
        }, 5);
      },
    }),
  );
  return String(Buffer.concat(pieces));
}

async function openAssets() {
  const files = await openHostFiles();
  const answer = registerAssetProtocol(files.paths, files.storage);
  /** The status, and the body as text. */
  async function read(target: string, headers = {}, method = 'GET') {
    const given = await answer(target, method, headers);
    return { status: given.status, text: await textOf(given), headers: given.headers };
  }
  return { ...files, answer, read };
}

// Each row gives the Range header, then the expected status, body and Content-Range for a file of
// ten bytes. An end past the file is clipped, so 8-99 becomes 8-9, and a suffix of 3 starts at 10
// - 3 = 7. A reversed range or a list of ranges is ignored and the whole file comes with 200,
// while a range that covers no byte gets 416.
test.each([
  [undefined, 200, '0123456789', undefined],
  ['bytes=0-', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['Bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=-99', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=0-0', 206, '0', 'bytes 0-0/10'],
  ['bytes=5-1', 200, '0123456789', undefined],
  ['bytes=0-1,5-6', 200, '0123456789', undefined],
  ['bytes=10-', 416, undefined, 'bytes */10'],
  ['bytes=-0', 416, undefined, 'bytes */10'],
])('range %s', async (range, status, text, contentRange) => {
  const { put, read } = await openAssets();
  const path = await put('root/videos/a.mp4', '0123456789');
  const answer = await read(path, { range });
  expect(answer).toMatchObject({ status, text });
  expect(answer.headers).toMatchObject({
    'Access-Control-Allow-Origin': '*',
    'Content-Length': String(text?.length ?? 0),
  });
  // Compared on its own, so that undefined in a row means the header is absent.
  expect(answer.headers['Content-Range']).toBe(contentRange);
});

test('each form of an address finds its file', async () => {
  const { put, read, folder } = await openAssets();
  const hash = 'a'.repeat(64);
  await put(`userData/assets/cache/${hash}.webp`, 'by hash');
  await put('pages/comic/frame.png', 'shipped');
  await put('root/images/moved.png', 'moved');
  await put('root/images/空 格.png', 'encoded');
  // With size 0 the last byte is -1, so the length comes to -1 - 0 + 1 = 0, and the body must be
  // empty rather than missing.
  await put('root/videos/empty.mp4', '');

  const texts = await Promise.all(
    [
      hash,
      `${hash}.webp`,
      '/comic/frame.png',
      '/an/earlier/root/images/moved.png',
      `/${encodeURI(join(folder, 'root/images/空 格.png'))}/`,
      join(folder, 'root/videos/empty.mp4'),
    ].map(async target => (await read(target)).text),
  );
  expect(texts).toEqual(['by hash', 'by hash', 'shipped', 'moved', 'encoded', '']);
});

test('outside the studio’s own stores only media are served, and no address climbs', async () => {
  const { put, read, folder } = await openAssets();
  // The file exists, so the climbing addresses below would find something if they were let
  // through.
  await put('root/secret.txt');
  const targets = [
    await put('userData/credentials.json'),
    await put('root/projects/other.json'),
    await put('documents/notes.txt'),
    await put('userData/browser/Default/Cookies'),
    `${folder}/root/images/../secret.txt`,
    `${folder}/root/images/%2e%2e/secret.txt`,
    `${folder}/root/secret.txt%00.png`,
    `${folder}/root`,
    '%',
    '',
    'b'.repeat(64),
  ];
  const answers = await Promise.all(targets.map(target => read(target)));
  expect(answers.map(({ status }) => status)).toEqual(targets.map(() => 404));
  // Two dots are refused only as a whole path segment; inside a file name they are ordinary
  // characters.
  for (const name of ['a.b.png', 'a..b.png', '素材..新/作品...png'])
    expect(await read(await put(`root/images/${name}`)), name).toMatchObject({ status: 200 });
});

// Root can read a file whatever its mode, so the refusal can't be provoked there.
test.skipIf(process.getuid?.() === 0)('a file that the host may not read answers 403', async () => {
  const { put, read } = await openAssets();
  const path = await put('root/images/a.png');
  await chmod(path, 0);
  expect(await read(path)).toMatchObject({ status: 403 });
});

test('the browser asks again for a picture only when it may have changed', async () => {
  const { put, read } = await openAssets();
  const path = await put('root/images/a.png', 'one');
  const { ETag } = (await read(path)).headers;
  expect(await read(path, { 'if-none-match': ETag })).toMatchObject({ status: 304, text: undefined });
  // The tag is made of size and modification time. Going from three bytes to five changes it even
  // if both writes bear the same time.
  await put('root/images/a.png', 'three');
  expect(await read(path, { 'if-none-match': ETag })).toMatchObject({ status: 200, text: 'three' });
});

test('a file of many pieces arrives unmixed', async () => {
  const { put, read } = await openAssets();
  // Rising numbers make about four million characters in which a lost, repeated or swapped piece
  // can't go unnoticed.
  const text = Array.from({ length: 600_000 }, (_, at) => at).join();
  // Comparing to a boolean keeps a failure from printing both texts.
  expect((await read(await put('root/videos/long.mp4', text))).text === text).toBe(true);
});

test('a file that shrinks while it is read fails the body', async () => {
  const { put, answer } = await openAssets();
  const path = await put('root/videos/a.mp4', '0123456789');
  const given = await answer(path, 'GET', {});
  // The answer has already fixed the range as bytes 0 to 9 from the size it saw, so the body must
  // fail rather than end early as if complete.
  await truncate(path, 4);
  await expect(textOf(given)).rejects.toThrow('读到第 4 字节，应读到第 9 字节');
});

test('a film of several gigabytes is served in ranges with little memory', async () => {
  const { put, answer } = await openAssets();
  const gigabyte = 1024 ** 3;
  const path = await put('root/videos/film.mp4', '');
  // A sparse file: it has the size, but takes no room on the disk.
  await truncate(path, 6 * gigabyte);
  const server = createServer(async (request, response) => {
    // The URL is a slash followed by the absolute path; cutting one character leaves the path with
    // its own leading slash.
    const { status, headers, sendBody } = await answer(request.url?.slice(1) ?? '', 'GET', request.headers);
    response.writeHead(status, headers);
    await sendBody?.(response);
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;

  let received = 0;
  const seek = (start: number, length: number) =>
    new Promise<void>((resolve, reject) => {
      // Both ends of a range are inclusive, hence the - 1: a length of 10 from 0 asks for
      // bytes=0-9.
      const range = `bytes=${start}-${start + length - 1}`;
      get({ port, path: `/${path}`, headers: { range } }, response => {
        response.on('data', chunk => {
          received += chunk.length;
        });
        response.on('end', resolve);
      }).on('error', reject);
    });
  const before = process.memoryUsage.rss();
  let highest = 0;
  // Sampled throughout, since a reading at the end could miss a peak that has already been freed.
  const watch = setInterval(() => {
    highest = Math.max(highest, process.memoryUsage.rss());
  }, 10);
  // A player that never reads on must not make the host read ahead.
  const paused = get({ port, path: `/${path}` }, response => response.pause());
  // Jumps forward and back as a viewer does, with offsets too large for a signed 32-bit number.
  for (const start of [0, 5 * gigabyte, 2 * gigabyte]) await seek(start, gigabyte / 4);
  clearInterval(watch);
  paused.destroy();
  // The connections are cut first, because the server finishes closing only when none is left.
  server.closeAllConnections();
  server.close();

  // Three ranges of a quarter gigabyte each; the paused request doesn't count towards the sum.
  expect(received).toBe(0.75 * gigabyte);
  // The limit in MiB is below the 256 of a single range, so holding even one range whole would
  // break it.
  expect((highest - before) / 1024 ** 2).toBeLessThan(200);
}, 60_000);

test('any file that was imported is read, and media anywhere; a link counts as what it leads to', async () => {
  const { put, read, storage, root } = await openAssets();
  const link = join(root, 'assets', 'link.png');
  const files = [
    await put('root/assets/notes.txt'),
    await put('documents/a.PNG'),
    await put('documents/b.flv'),
    link,
  ];
  // The link has a picture's name but leads to a file without a media extension, so judging by the
  // link's own name would serve it.
  await symlink(await put('documents/id_rsa'), link);
  // The handler and the storage's own lookup are asked about the same path, and must agree on it.
  const outcomes = files.map(async path => [
    (await read(path)).status,
    await storage.resolveLocalMediaPath(path),
  ]);
  expect(await Promise.all(outcomes)).toEqual([
    ...files.slice(0, 3).map(path => [200, path]),
    [404, undefined],
  ]);
});

const vector = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20">${content}</svg>`;

test('pages get a bitmap for a vector picture, and packages the file', async () => {
  const { put, read } = await openAssets();
  const picture = vector('<rect width="40" height="20" fill="red"/>');
  const path = await put('root/images/a.svg', picture);
  const shown = await read(path);
  expect(shown).toMatchObject({ status: 200, headers: { 'Content-Type': 'image/png' } });
  // These letters stand in the signature at the start of a PNG file and survive the conversion to
  // text.
  expect(shown.text).toContain('PNG');
  // The same address yields the untouched source when the Accept header asks for the stored form.
  expect(await read(path, { accept: storedForm })).toMatchObject({ text: picture });
  // A vector picture inside the pages folder goes out undrawn even without that header.
  expect(await read(await put('pages/comic/own.svg', picture))).toMatchObject({ text: picture });
  // A picture that can't be drawn exists and is readable, so it gets 415 rather than 404 or 403.
  expect(await read(await put('root/images/torn.svg', '<svg'))).toMatchObject({ status: 415 });
});

test('a vector picture that would be drawn for minutes is given up', async () => {
  const { folder, put } = await openAssets();
  // Repeated forty times, this chains eighty costly filter steps in a picture whose source stays
  // small.
  const step = '<feTurbulence numOctaves="9" baseFrequency="0.1"/><feGaussianBlur stdDeviation="200"/>';
  const content = `<filter id="f">${step.repeat(40)}</filter><rect width="40" height="20" filter="url(#f)"/>`;
  const path = await put('root/images/endless.svg', vector(content));
  // Asks the picture store directly, where giving up shows as undefined; the handler would turn
  // that into 415.
  expect(await createVectorPictures(folder, 2000).find(path)).toBeUndefined();
});
