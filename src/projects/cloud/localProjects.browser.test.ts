/*
 * Checks that a version written from the cloud replaces the project's file even when its timestamp
 * is the lower one.
 */
import { node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { expect, onTestFinished, test } from 'vitest';
import { databaseManager } from '@/storage/services';
import { flushProjects } from '../flushing';
import { localProjects } from './localProjects';

test('the cloud’s version takes the place of one here that was saved later, as by a computer whose clock is ahead', async () => {
  const disk = enterDesktopWithDisk();
  onTestFinished(disk.leave);
  const version = (id: string, timestamp: number) => ({
    nodes: [node(id)],
    connections: [],
    projectName: '短片',
    version: '2.0',
    timestamp,
  });
  const before = version('here', 2000);
  // Database and disk start with the same version, stamped 2000, so the write stamped 1000 would
  // lose if time decided.
  await (await databaseManager.getDB()).put('projects', before, 'p');
  disk.put('/root/projects/p.json', JSON.stringify(before));
  await localProjects.write('p', version('cloud', 1000));
  // The file is read after the flush, as writing it may lag behind the save.
  await flushProjects();
  expect(disk.json('/root/projects/p.json').nodes).toMatchObject([{ id: 'cloud' }]);
});
