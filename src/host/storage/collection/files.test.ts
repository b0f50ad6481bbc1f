import { mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { moveFile } from './files';

vi.mock('node:fs/promises', async original => ({
  ...(await original<typeof import('node:fs/promises')>()),
  link: () => Promise.reject(Object.assign(new Error('EPERM'), { code: 'EPERM' })),
}));

test('on a disk without links a file is moved, not copied, and replaces none', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-move-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [film, other, trash] = ['film.mp4', 'other.mp4', 'trash/film.mp4'].map(name => join(folder, name));
  await Promise.all([writeFile(film ?? '', 'film'), writeFile(other ?? '', 'other')]);
  const { ino } = await stat(film ?? '');
  await moveFile(film ?? '', trash ?? '');
  expect((await stat(trash ?? '')).ino).toBe(ino);
  await expect(moveFile(other ?? '', trash ?? '')).rejects.toMatchObject({ code: 'EEXIST' });
  expect((await readdir(folder)).sort()).toEqual(['other.mp4', 'trash']);
});
