/** What differs between the systems, as far as another one can show it. */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import * as promises from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { codedError } from '@/common/errors';
import { moveFile } from './collection/files';
import { firstStorageFolders } from './firstStorageFolders';
import { removeJobFiles } from './leftovers';
import { isReadableMedium } from './readableMedia';
import { renamePatiently } from './replaceFile';
import { markRoot } from './rootPresence';
import { makeThumbnail } from './thumbnail';

// The real functions are spread into a plain object because the namespace of a module can't be
// changed, and `vi.spyOn` has to replace its members. Until a test does so, the code under test
// works on the real disk.
vi.mock('node:fs/promises', async load => ({ ...(await load<typeof promises>()) }));

/**
 * Has to be called from within a running test, since it hangs its cleanup on that test's end. The
 * cleanup also takes back spies and environment variables, so a test that uses either must get its
 * folder here, or they would leak into the next one.
 */
function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-systems-'));
  onTestFinished(() => {
    vi.restoreAllMocks();
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  });
  return folder;
}

test('films of new users stay out of a Mac’s synced documents', async () => {
  const home = newFolder();
  const paths = { documents: join(home, 'Documents'), userData: join(home, 'data') };
  // A function and not a value, as the same question is asked twice: the two answers differ only
  // because the synced Documents folder has been made in between. System and home are arguments,
  // so the case can be shown on any machine.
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
  // Guards the way round the failing `realpath`: it must not let a film pass that isn't there.
  expect(await isReadableMedium(join(folder, 'gone.mp4'), places)).toBe(false);
});

test('a file that comes from another disk is whole, or not there', async () => {
  const folder = newFolder();
  const [from, to] = [join(folder, 'from.png'), join(folder, 'home', 'a.png')] as const;
  writeFileSync(from, 'whole');
  // Fails at every call and so forces the way over a copy, while `copyFile` below fails once and
  // then does its real work.
  vi.spyOn(promises, 'link').mockRejectedValue(codedError('EXDEV', 'another disk'));
  const copy = vi.spyOn(promises, 'copyFile').mockRejectedValueOnce(codedError('EIO', 'unplugged'));
  await expect(moveFile(from, to)).rejects.toThrow('unplugged');
  // The target's folder has been made by now, but neither the film's name nor a half copy may be
  // left in it.
  expect(readdirSync(join(folder, 'home'))).toEqual([]);
  await moveFile(from, to);
  expect(readdirSync(folder)).toEqual(['home']);
  // The copy has to land under another name first. Written straight to `to`, it could be seen
  // there half done.
  expect(copy.mock.calls.map(([, target]) => target)).not.toContain(to);
  writeFileSync(from, 'another');
  // A taken name is refused and its content stays: the file still reads 'whole' after 'another'
  // was turned away.
  await expect(moveFile(from, to)).rejects.toMatchObject({ code: 'EEXIST' });
  expect(await promises.readFile(to, 'utf8')).toBe('whole');
});

test('on Windows a file that is being scanned gets its name later, and on other systems none waits', async () => {
  const folder = newFolder();
  const [from, to] = [join(folder, 'a.part'), join(folder, 'a')] as const;
  writeFileSync(from, '');
  // Only the first attempt fails. The second one is the real rename, so the file has its new name
  // only if there was another try.
  const rename = vi.spyOn(promises, 'rename').mockRejectedValueOnce(codedError('EPERM', 'scanned'));
  await renamePatiently(from, to, 'win32');
  expect(readdirSync(folder)).toEqual(['a']);
  // One failure is enough here as well: had this system tried again, the real rename would have
  // succeeded and the promise would not reject.
  rename.mockRejectedValueOnce(codedError('EPERM', 'forbidden'));
  await expect(renamePatiently(to, from, 'linux')).rejects.toThrow('forbidden');
});

test('on Windows the mark of a storage folder is hidden from whoever tidies up', async () => {
  const folder = newFolder();
  // Stands in for the system's program and writes down its arguments. Its folder comes first in
  // PATH, so it is found before any other of that name, and `echo` adds the line end that is
  // expected below.
  writeFileSync(join(folder, 'attrib'), `#!/bin/sh\necho "$@" > '${folder}/asked'\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  await markRoot(folder, 'win32');
  expect(readFileSync(join(folder, 'asked'), 'utf8')).toBe(`+h ${join(folder, '.tavrel-storage')}\n`);
});

test('work files go with the next start, also those under an earlier name of this computer', async () => {
  const jobs = newFolder();
  for (const name of ['this', 'earlier', 'another'])
    mkdirSync(join(jobs, name, 'depth'), { recursive: true });
  // Set after the inner folders are made, as making one renews the time of the folder around it.
  // With the time 0 'earlier' has long been idle, while 'another' is fresh and may be in use, so
  // it stays. 'this' goes in spite of its fresh time.
  utimesSync(join(jobs, 'earlier'), 0, 0);
  await removeJobFiles(join(jobs, 'this'));
  expect(readdirSync(jobs)).toEqual(['another']);
});

test.each(['', ' '.repeat(3000), '\ufeff\n'])(
  'no drawing is scaled in the host, also after %j',
  async blanks => {
    const drawing = `${blanks}<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>`;
    await expect(makeThumbnail(Buffer.from(drawing))).rejects.toThrow('unsupported-format');
  },
);
