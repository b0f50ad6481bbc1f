/** What differs between the systems, as far as another one can show it. */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import * as promises from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { codedError } from '@/common/errors';
import { moveFile } from './collection/files';
import { firstStorageFolders } from './firstStorageFolders';
import { isReadableMedium } from './readableMedia';
import { makeThumbnail } from './thumbnail';

vi.mock('node:fs/promises', async load => ({ ...(await load<typeof promises>()) }));

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-systems-'));
  onTestFinished(() => {
    vi.restoreAllMocks();
    rmSync(folder, { recursive: true });
  });
  return folder;
}

test('films of new users stay out of a Mac’s synced documents', async () => {
  const home = newFolder();
  const paths = { documents: join(home, 'Documents'), userData: join(home, 'data') };
  const first = async () => (await firstStorageFolders(paths, 'darwin', home))[0];
  expect(await first()).toBe(join(home, 'Documents', 'Tavrel'));
  const drive = join(home, 'Library', 'Mobile Documents', 'com~apple~CloudDocs');
  mkdirSync(join(drive, 'Documents'), { recursive: true });
  expect(await first()).toBe(join(home, 'Movies', 'Tavrel'));
});

test('media are found where the system can not follow links', async () => {
  const folder = newFolder();
  const film = join(folder, 'a.mp4');
  writeFileSync(film, '');
  vi.spyOn(promises, 'realpath').mockRejectedValue(codedError('EISDIR', 'a RAM disk'));
  const places = { platform: process.platform, rootPath: folder, cacheDir: '' };
  expect(await isReadableMedium(film, places)).toBe(true);
  expect(await isReadableMedium(join(folder, 'gone.mp4'), places)).toBe(false);
});

test('a file that comes from another disk is whole, or not there', async () => {
  const folder = newFolder();
  const [from, to] = [join(folder, 'from.png'), join(folder, 'home', 'a.png')] as const;
  writeFileSync(from, 'whole');
  vi.spyOn(promises, 'link').mockRejectedValue(codedError('EXDEV', 'another disk'));
  const copy = vi.spyOn(promises, 'copyFile').mockRejectedValueOnce(codedError('EIO', 'unplugged'));
  await expect(moveFile(from, to)).rejects.toThrow('unplugged');
  expect(readdirSync(join(folder, 'home'))).toEqual([]);
  await moveFile(from, to);
  expect(readdirSync(folder)).toEqual(['home']);
  expect(copy.mock.calls.map(([, target]) => target)).not.toContain(to);
  writeFileSync(from, 'another');
  await expect(moveFile(from, to)).rejects.toMatchObject({ code: 'EEXIST' });
  expect(await promises.readFile(to, 'utf8')).toBe('whole');
});

test.each(['', ' '.repeat(3000), '\ufeff\n'])(
  'no drawing is scaled in the host, also after %j',
  async blanks => {
    const drawing = `${blanks}<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>`;
    await expect(makeThumbnail(Buffer.from(drawing))).rejects.toThrow('unsupported-format');
  },
);
