import { node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { readSetting, settingsKeys, settingsPrefixes } from '@/common/settings';
import { toast } from '@/kit/dialogs/toast';
import { openStudioDatabase } from '@/storage/database/connection';
import { createDatabaseManager } from '@/storage/database/databaseManager';
import { createBodyWriter } from './bodies/bodyWriter';
import { createLocalBodies } from './bodies/localBodies';
import { createProjectMirror } from './bodies/projectMirror';
import { createProjectManager } from './projectManager';
import type { StudioProject } from './records';

let disk: ReturnType<typeof enterDesktopWithDisk>;

beforeEach(() => {
  localStorage.clear();
  settingsOf.clear();
  disk = enterDesktopWithDisk();
  onTestFinished(disk.leave);
});

const idsOf = (project: StudioProject | null | undefined) => project?.nodes.map(({ id }) => id).join('');
const onDisk = () => idsOf(disk.json('/root/projects/p.json'));

const settingsOf = new Map<string, Record<string, string>>();

/** The page is the next computer's from here on. */
function sitDownAt(installation: string) {
  settingsOf.set(readSetting(settingsKeys.installId) ?? '', { ...localStorage });
  localStorage.clear();
  Object.assign(localStorage, settingsOf.get(installation), { [settingsKeys.installId]: installation });
}

/** A computer with a database of its own. All of them have the same storage folder. */
function openComputer(installation: string) {
  const name = `${installation}-${crypto.randomUUID()}`;
  const database = createDatabaseManager(onLost => openStudioDatabase(onLost, name));
  const startWorker = () => {
    throw new Error('its database is another one');
  };
  const writer = createBodyWriter({ ...database, startWorker });
  const [bodies, mirror] = [createLocalBodies(database, writer), createProjectMirror(writer)];
  const copies: unknown[] = [];
  const manager = createProjectManager({
    bodies,
    mirror,
    persistMedia: async () => null,
    keepLocalVersion: async id => copies.push(idsOf(await bodies.read(id))) > 0,
  });
  let shown: StudioProject | null = null;
  return {
    copies,
    mirror,
    put: (body: object) => bodies.write('p', body as StudioProject),
    async open() {
      sitDownAt(installation);
      shown = await manager.loadProject('p', { writable: true });
      return idsOf(shown);
    },
    async add(id: string) {
      sitDownAt(installation);
      const blank = { connections: [], projectName: '短片' };
      await manager.saveProject('p', { ...blank, ...shown, nodes: [...(shown?.nodes ?? []), node(id)] });
      await mirror.flushProjectMirrorNow();
      shown = await bodies.read('p');
    },
  };
}

test('two computers on one storage folder go on with what the other has saved, and neither erases the other’s work', async () => {
  const [a, b] = [openComputer('a'), openComputer('b')];
  await a.add('1');
  expect(await b.open()).toBe('1');
  await b.add('2');
  expect(await a.open()).toBe('12');
  await a.add('3');
  expect([await b.open(), a.copies, b.copies]).toEqual(['123', [], []]);

  // Both have it open.
  await a.add('4');
  await b.add('5');
  await b.add('6');
  expect(onDisk()).toBe('1234');
  await a.add('7');
  expect([await b.open(), b.copies]).toEqual(['12347', ['12356']]);
  await b.add('8');
  expect([await a.open(), a.copies, onDisk()]).toEqual(['123478', [], '123478']);
});

test('what a disk has missed is written when it is back: with the next write, or when the project opens', async () => {
  const warning = vi.spyOn(toast, 'warning');
  const { mirror, ...a } = openComputer('a');
  await a.add('1');
  disk.failure = 'ENOSPC';
  await a.add('2');
  const other = { nodes: [node('x')], connections: [], projectName: '', version: '2.0', timestamp: 1 };
  mirror.schedule('other', other);
  await mirror.flushProjectMirrorNow();
  disk.failure = '';
  expect([onDisk(), await a.open()]).toEqual(['1', '12']);
  await mirror.flushProjectMirrorNow();
  expect(onDisk()).toBe('12');
  await mirror.flushProjectMirrorNow();
  expect(idsOf(disk.json('/root/projects/other.json'))).toBe('x');

  expect(warning).toHaveBeenCalledTimes(1);
  disk.failure = 'ENOSPC';
  await a.add('3');
  expect(warning).toHaveBeenCalledTimes(2);
});

test('a project reaches its file also while the settings are full', async () => {
  const a = openComputer('a');
  await a.add('1');
  localStorage.removeItem(`${settingsPrefixes.knownFile}p`);
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  onTestFinished(() => full.mockRestore());
  for (const id of ['2', '3']) await a.add(id);
  expect(onDisk()).toBe('123');
});

test('projects of earlier studios open unchanged; only a newer file shows that another computer has worked on it', async () => {
  const body = (ids: string, timestamp: number) => ({
    nodes: [...ids].map(id => node(id)),
    connections: [],
    projectName: '旧',
    version: '2.0',
    timestamp,
  });
  const put = (ids: string, timestamp: number) =>
    disk.put('/root/projects/p.json', JSON.stringify(body(ids, timestamp)));

  const [a, b] = [openComputer('a'), openComputer('b')];
  for (const computer of [a, b]) await computer.put(body('12', 2));
  put('1', 1);
  expect([await a.open(), a.copies]).toEqual(['12', []]);
  put('12', 2);
  await a.open();
  await a.add('3');
  expect([await b.open(), b.copies]).toEqual(['123', []]);

  put('14', Date.now() + 1);
  expect([await a.open(), a.copies]).toEqual(['14', ['123']]);
});
