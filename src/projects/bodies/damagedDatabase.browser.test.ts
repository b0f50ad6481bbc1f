import { node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { expect, onTestFinished, test, vi } from 'vitest';
import { onWindowEvent } from '@/common/windowEvents';
import { createDatabaseManager } from '@/storage/database/databaseManager';
import { createProjectManager } from '../projectManager';
import { createBodyWriter } from './bodyWriter';
import { createLocalBodies } from './localBodies';
import { createProjectMirror } from './projectMirror';

const project = (...ids: string[]) => ({
  nodes: ids.map(id => node(id)),
  connections: [],
  projectName: '短片',
});

test('what couldn’t be read for a moment stays as a project of its own when something older takes its place', async () => {
  localStorage.clear();
  const database = createDatabaseManager();
  const bodies = createLocalBodies(database, createBodyWriter(database));
  const body = { version: '2.0', timestamp: 1 };
  await bodies.write('p', { ...body, ...project('a', 'b') });
  const withhold = () => {
    throw new DOMException('Internal error.', 'UnknownError');
  };
  const get = vi.spyOn(IDBObjectStore.prototype, 'get');
  get.mockImplementationOnce(withhold).mockImplementationOnce(withhold);
  expect(await bodies.read('p')).toBeNull();

  for (const ids of [['a'], ['a', 'c']]) await bodies.write('p', { ...body, ...project(...ids) });
  const stored: unknown[] = [];
  await bodies.visitAll((_, found) => void stored.push(found));
  expect(stored).toMatchObject([
    { projectName: expect.stringMatching(/^短片（本机备份/), nodes: [{ id: 'a' }, { id: 'b' }] },
    { projectName: '短片', nodes: [{ id: 'a' }, { id: 'c' }] },
  ]);
  await (await database.getDB()).clear('projects');
});

test.each([
  ['as new', 1],
  ['older', 2],
])('a file that opens in its place and is %s leaves %i projects', async (age, count) => {
  localStorage.clear();
  const disk = enterDesktopWithDisk();
  onTestFinished(disk.leave);
  const database = createDatabaseManager();
  onTestFinished(async () => (await database.getDB()).clear('projects'));
  const writer = createBodyWriter(database);
  const [bodies, mirror] = [createLocalBodies(database, writer), createProjectMirror(writer)];
  const manager = createProjectManager({ bodies, mirror, persistMedia: async () => null });
  await manager.saveProject('p', project('a'));
  const file = disk.text('/root/projects/p.json');
  await manager.saveProject('p', project('a', 'b'));
  if (age === 'older') disk.put('/root/projects/p.json', file);
  const get = vi.spyOn(IDBObjectStore.prototype, 'get');
  onTestFinished(() => get.mockRestore());
  for (const _ of [1, 2])
    get.mockImplementationOnce(() => {
      throw new DOMException('Internal error.', 'UnknownError');
    });
  const opened = await manager.loadProject('p');
  if (!opened) throw new Error('The file was not found.');
  await manager.saveProject('p', { ...opened, ...project('a', 'c') });
  expect(await bodies.listIds()).toHaveLength(count);
});

test.each(['unreadable', 'full'])(
  'a database that is still %s then neither loses it nor doubles the newer',
  async state => {
    localStorage.clear();
    const database = createDatabaseManager();
    onTestFinished(async () => (await database.getDB()).clear('projects'));
    const writer = createBodyWriter(database);
    const bodies = createLocalBodies(database, writer);
    const body = { version: '2.0', timestamp: 1 };
    await bodies.write('p', { ...body, ...project('a', 'b') });
    const withhold = () => {
      throw new DOMException('Internal error.', 'UnknownError');
    };
    const get = vi.spyOn(IDBObjectStore.prototype, 'get');
    for (let tries = state === 'full' ? 2 : 4; tries > 0; tries--) get.mockImplementationOnce(withhold);
    expect(await bodies.read('p')).toBeNull();

    if (state === 'full') {
      vi.spyOn(writer, 'store').mockRejectedValueOnce(new DOMException('', 'QuotaExceededError'));
      await expect(bodies.write('p', { ...body, ...project('a') })).rejects.toThrow();
    }
    for (const ids of [['a'], ['a', 'c']]) await bodies.write('p', { ...body, ...project(...ids) });
    expect(await bodies.listIds()).toHaveLength(state === 'full' ? 2 : 1);
  },
);

test('a damaged database: projects open from their files, and are saved as long as there is room', async () => {
  localStorage.clear();
  const disk = enterDesktopWithDisk();
  onTestFinished(disk.leave);
  const told: string[] = [];
  onTestFinished(onWindowEvent('global-toast', ({ message }) => void told.push(message)));
  disk.put('/root/projects/p.json', JSON.stringify(project('a')));

  const database = createDatabaseManager(async () => {
    throw new DOMException('Internal error.', 'UnknownError');
  });
  const writer = createBodyWriter(database);
  const manager = createProjectManager({
    bodies: createLocalBodies(database, writer),
    mirror: createProjectMirror(writer),
    persistMedia: async () => null,
  });
  const nodesOf = async () => (await manager.loadProject('p'))?.nodes.map(({ id }) => id);

  expect(await nodesOf()).toEqual(['a']);
  expect(told).toMatchObject([expect.stringContaining('本机数据库已损坏')]);
  await manager.saveProject('p', project('a', 'b'));
  expect(await nodesOf()).toEqual(['a', 'b']);

  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  onTestFinished(() => void vi.restoreAllMocks());
  await expect(manager.saveProject('p', project('c'))).rejects.toThrow(
    /^项目保存失败：项目数据过大或浏览器存储空间不足。已尝试转存 0 个内嵌媒体，当前估算大小 .* B。/,
  );
  expect(await nodesOf()).toEqual(['a', 'b']);
  expect(told).toHaveLength(1);
});
