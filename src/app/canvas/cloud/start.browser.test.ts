/*
 * Runs the cloud services against a simulated desktop disk and asks three times whether the
 * project is marked as newer elsewhere. The rounds build on each other: first only this device has
 * written the file, then the disk fails and the cloud reports news, and last another device's save
 * lies on the disk.
 */
import { node } from '@tests/builders/canvas';
import { enterDesktopWithDisk } from '@tests/builders/desktopDisk';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useProjectSync } from '@/projects/cloudSync';
import { flushProjects } from '@/projects/flushing';
import { indexMirror } from '@/projects/lists/indexMirror';
import { projectActions, projectMirror } from '@/projects/services';
import { projectSyncMarks } from '@/storage/projects/syncMarks';
import { databaseManager } from '@/storage/services';
import { startCloudServices } from './start';

test('what another computer saves in the shared folder is announced, and not what is stored anew as an old project opens', async () => {
  localStorage.clear();
  const disk = enterDesktopWithDisk();
  onTestFinished(disk.leave);
  const file = '/root/projects/p.json';
  const nodes = [node('a', { image: 'data:image/png;base64,AQID' })];
  const old = { nodes, connections: [], projectName: '旧', version: '1.0', timestamp: 1 };
  await (await databaseManager.getDB()).put('projects', old as never, 'p');
  indexMirror.persistProjectsIndex([{ id: 'p', name: '旧', lastModified: 1, nodeCount: 1, systemId: 's' }]);
  await projectActions.handleOpenProject('p');
  // The old record has to reach the disk as version 2.0 first, since this very rewriting is what
  // the first round must not announce.
  await vi.waitFor(async () => {
    await flushProjects();
    expect(disk.json(file).version).toBe('2.0');
  });

  const look = vi.spyOn(projectMirror, 'readUnknownVersion');
  onTestFinished(() => look.mockRestore());
  async function isAnnounced() {
    look.mockClear();
    const stop = startCloudServices('p');
    window.dispatchEvent(new Event('focus'));
    // Waits for the read of this round whether it succeeds or fails, as the second round makes it
    // reject.
    await Promise.allSettled([look.mock.results[0]?.value]);
    await new Promise(resolve => setTimeout(resolve));
    // Read before `stop`, which clears the mark.
    const isNewer = projectSyncMarks.isProjectRemoteNewer('p');
    stop();
    return isNewer;
  }
  expect(await isAnnounced()).toBe(false);
  const checkRemote = vi.fn(async () => 'newer' as const);
  useProjectSync.setState({ sync: { checkRemote } as never });
  onTestFinished(() => useProjectSync.setState(useProjectSync.getInitialState()));
  look.mockRejectedValueOnce(new Error('存储盘未连接'));
  expect(await isAnnounced()).toBe(true);
  // With the cloud back at 'same', only the file can account for the last announcement.
  checkRemote.mockResolvedValue('same' as never);
  // It may be on its way to the disk once more.
  const stored = await vi.waitFor(async () => {
    await flushProjects();
    return disk.json(file);
  });
  // Everything else in the file stays the same, so the unknown device `other` in `savedBy` is the
  // only news.
  disk.put(file, JSON.stringify({ ...stored, savedBy: { ...stored.savedBy, other: 2 } }));
  expect(await isAnnounced()).toBe(true);
});
