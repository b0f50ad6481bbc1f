/*
 * Sends files to the host in pieces through its channel handlers and then looks at the folder
 * itself, since half a file or a forgotten part would show there. The first two tests go through
 * the handlers for media files, where the caller names the target. The last two go through the
 * asset store, where the name of the file comes from a hash of its content. Each test opens its
 * own host files.
 */
import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { callHost, openCaller } from '@tests/builders/hostChannels';
import { openHostFiles } from '@tests/builders/hostFiles';
import { expect, test } from 'vitest';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { registerAssetStoreHandlers } from './assetStoreHandlers';
import { registerMediaFileHandlers } from './mediaFileHandlers';

test('a file that comes in pieces appears whole, or not at all', async () => {
  const { folder, services } = await openHostFiles();
  const call = callHost(channels => registerMediaFileHandlers(channels, services));
  const filePath = `${folder}/out/film.cvpkg`;
  const send = (text: string, offset: number, end?: 'complete' | 'discard') =>
    call('writeBinaryFile', { filePath, buffer: Buffer.from(text), piece: { offset, end } });

  // One piece can be the first and the last at once: offset 0 starts the file and 'complete' puts
  // it in place.
  await send('old', 0, 'complete');
  // These bytes gather in a part file beside the target, so readers still get 'old'.
  await send('ab', 0);
  expect(await readFile(filePath, 'utf8')).toBe('old');
  await send('cd', 2, 'complete');
  expect(await readFile(filePath, 'utf8')).toBe('abcd');

  await send('x', 0);
  // Only one byte has gathered, so offset 2 leaves a gap. The failure also removes the part, and
  // the next transfer has to start again at 0.
  expect(await send('z', 2, 'complete')).toMatchObject({ success: false });
  await send('x', 0);
  await send('', 1, 'discard');
  // The listing includes names that begin with a dot, so a part left by the failed or the
  // discarded transfer would show up here.
  expect(await readdir(`${folder}/out`)).toEqual(['film.cvpkg']);
  expect(await readFile(filePath, 'utf8')).toBe('abcd');
});

test('transfers to one place don’t mix, and what a page was sending goes with it', async () => {
  const { folder, services } = await openHostFiles();
  const { caller, closePage } = openCaller();
  const call = callHost(channels => registerMediaFileHandlers(channels, services), caller);
  const filePath = `${folder}/out/film.mp4`;
  const send = (text: string, transferId: string, offset: number, end?: 'complete') =>
    call('writeBinaryFile', { filePath, buffer: Buffer.from(text), piece: { transferId, offset, end } });

  // Three parts for one target lie side by side, told apart by their transfer id. 'lost' gets its
  // first letter and no end.
  for (const name of ['one', 'two', 'lost']) await send(name[0] ?? '', name, 0);
  expect(await send('ne', 'one', 1, 'complete')).toEqual({ success: true });
  expect(await readFile(filePath, 'utf8')).toBe('one');
  expect(await send('wo', 'two', 1, 'complete')).toEqual({ success: true });
  expect(await readFile(filePath, 'utf8')).toBe('two');

  closePage();
  // Nothing waits for the removal that the closing page sets off, hence the polling.
  await expect.poll(() => readdir(`${folder}/out`)).toEqual(['film.mp4']);
});

test('a medium in pieces is kept only under the hash that its bytes have', async () => {
  const { root, services } = await openHostFiles();
  const call = callHost(channels => registerAssetStoreHandlers(channels, services));
  const save = (hash: string) =>
    call('saveAssetFile', {
      buffer: Buffer.from('cat'),
      hash,
      extension: 'png',
      rootPath: root,
      piece: { offset: 0, end: 'complete' },
    });
  // Well formed as a hash, but not the one that the bytes of 'cat' have.
  expect(await save('a'.repeat(64))).toMatchObject({ success: false });
  expect(await save('../x')).toMatchObject({ success: false });
  const hash = createHash('sha256').update('cat').digest('hex');
  expect(await save(hash)).toEqual({ success: true, path: `${root}/assets/${hash}.png` });
  expect(await readdir(`${root}/assets`)).toEqual([`${hash}.png`]);
});

test('a medium whose hash the page does not know is named by the host', async () => {
  const { root, services } = await openHostFiles();
  const call = callHost(channels => registerAssetStoreHandlers(channels, services));
  const send = (text: string, piece: FilePiece, given = {}) =>
    call('saveAssetPiece', {
      buffer: Buffer.from(text),
      transferId: 'a',
      extension: 'mp4',
      rootPath: root,
      piece,
      ...given,
    });
  const name = `${createHash('sha256').update('cats').digest('hex')}.mp4`;
  await send('ca', { offset: 0 });
  expect(await send('ts', { offset: 2, end: 'complete' })).toEqual({
    success: true,
    path: `${root}/assets/${name}`,
  });
  // Either value would lead out of the folder if it were joined to a path as it stands.
  for (const given of [{ transferId: '/../x' }, { extension: '/../x' }])
    expect(await send('dog', { offset: 0, end: 'complete' }, given)).toMatchObject({ success: false });
  expect(await readdir(`${root}/assets`)).toEqual([name]);
});
