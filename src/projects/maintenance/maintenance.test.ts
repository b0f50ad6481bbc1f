import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, test, vi } from 'vitest';
import { backfillProjectsToDisk } from './backfill';
import { createBootMaintenance } from './startMaintenance';

test('both jobs run once when the page is idle; who leaves before is not kept', async () => {
  const calls: string[] = [];
  let run = () => {};
  const start = () => {
    const maintenance = createBootMaintenance({
      heal: async () => {
        calls.push('heal');
        throw new Error('no list');
      },
      backfill: async () => void calls.push('backfill'),
      scheduler: {
        request(job) {
          run = job;
          return 1;
        },
        cancel() {},
      },
    });
    maintenance.start();
    return maintenance;
  };
  start().start();
  run();
  await expect.poll(() => calls).toEqual(['heal', 'backfill']);
  start().cancel();
  run();
  expect(calls).toHaveLength(2);
});

test('projects without a file get one; a run that wrote nothing is tried at three starts', async () => {
  const settings = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => settings.get(key) ?? null,
    setItem: (key: string, value: string) => void settings.set(key, value),
    removeItem: (key: string) => void settings.delete(key),
  });
  enterDesktop({
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
    saveProjectFile: async () => ({ success: true, path: '' }),
  });
  const onDisk = new Set(['there']);
  let broken = ['a', 'b'];
  const write = vi.fn(async (id: string) => {
    if (broken.includes(id)) throw new Error('EIO');
    onDisk.add(id);
  });
  const start = (isNewRoot = false) =>
    backfillProjectsToDisk(
      {
        manager: { loadProject: async id => (id === 'empty' ? null : ({ nodes: [] } as never)) },
        stored: { listAllProjectIds: async () => ['there', 'a', 'b', 'empty'] },
        mirror: {
          listProjectFiles: async () => [...onDisk].map(id => ({ id, lastModified: 1 })),
          writeProjectMirror: write,
        },
      },
      { isNewRoot },
    );
  const writesOf = async (isNewRoot = false) => {
    write.mockClear();
    await start(isNewRoot);
    return write.mock.calls.map(([id]) => id);
  };

  expect(await writesOf()).toEqual(['a', 'b']);
  broken = ['b'];
  expect(await writesOf()).toEqual(['a', 'b']);
  for (let attempt = 0; attempt < 3; attempt++) expect(await writesOf()).toEqual(['b']);
  expect(await writesOf()).toEqual([]);

  settings.clear();
  broken = [];
  expect(await writesOf()).toEqual(['b']);
  onDisk.clear();
  expect(await writesOf()).toEqual([]);

  // What a folder holds from an earlier time is older than what the page has.
  onDisk.add('there');
  expect(await writesOf(true)).toEqual(['there', 'a', 'b']);
});
