/*
 * Checks what a collection shows and stores when loads, writes, refusals and changes from other
 * windows overlap. Mocks or in-memory maps take the place of the database, so a test can refuse a
 * write or delay a read and then compare the list in the page with what was stored. Tests that
 * pass `shared` also go through field-wise merging and the broadcast channel; those built by
 * `setUp` write whole records only.
 */
import { expect, test, vi } from 'vitest';
import { createPersistentCollection } from './persistentCollection';

const item = (id: string, createdAt: number) => ({ id, createdAt });

/**
 * Builds a collection without `shared`, so a patch or put would go to `put` as a whole record. The
 * mocks are new for each call, which lets a test make them fail without touching the next one.
 */
function setUp(rollsBack = true) {
  const persistence = {
    loadAll: vi.fn(async () => [item('a', 1), item('b', 2), item('c', 3)]),
    put: vi.fn(async () => {}),
    remove: vi.fn(async () => {}),
  };
  const options = { tag: 'toolboxes', persistence, failureMessage: '保存失败', rollsBack } as const;
  return { persistence, collection: createPersistentCollection<ReturnType<typeof item>>(options) };
}

test('what is written or removed during the first load wins, and every listener hears of it', async () => {
  const { collection } = setUp();
  const heard = vi.fn();
  // Throws a SyntaxError on every notification. It is subscribed first, so `heard` is reached only
  // if one listener's failure doesn't stop the others.
  collection.subscribe(() => JSON.parse('{'));
  collection.subscribe(heard);
  // `put` and `remove` change the cache before the load has its answer. The load then skips a,
  // which is cached already, and b, which is marked as removed, and adds only c.
  await Promise.all([collection.hydrate(), collection.put(item('a', 9)), collection.remove('b')]);
  expect(heard).toHaveBeenLastCalledWith([item('a', 9), item('c', 3)]);
});

test.each([
  { rollsBack: true, left: [item('a', 5), item('c', 3), item('b', 2)] },
  { rollsBack: false, left: [item('a', 8), item('c', 3), item('b', 2)] },
])('after failed writes, with rollsBack $rollsBack', async ({ rollsBack, left }) => {
  const { collection, persistence } = setUp(rollsBack);
  await collection.hydrate();
  await collection.put(item('a', 5));
  persistence.put.mockRejectedValue(new Error('full'));
  persistence.remove.mockRejectedValue(new Error('full'));
  // Started without waiting in between, so the cache already holds a with 8 when the write of 7
  // fails, and that failure changes nothing. The failure of 8 then goes back to 5, the last state
  // stored, and not to 7. Without `rollsBack` 8 stays, while b returns either way because it is
  // still in the database.
  const writes = [collection.put(item('a', 7)), collection.put(item('a', 8)), collection.remove('b')];
  await Promise.all(writes.map(write => expect(write).rejects.toThrow('保存失败')));
  expect(collection.list()).toEqual(left);
});

test('a failed load is tried again', async () => {
  const { collection, persistence } = setUp();
  persistence.loadAll.mockRejectedValueOnce(new Error('damaged'));
  await collection.hydrate();
  // Ready says only that the first load has ended; available tells that it failed. The failure
  // also clears the remembered promise, without which the second `hydrate` would answer with the
  // old one.
  expect([collection.ready, collection.available]).toEqual([true, false]);
  await collection.hydrate();
  expect([collection.available, collection.list().length]).toEqual([true, 3]);
});

test('two windows that change a record at the same time keep what each has changed', async () => {
  interface Song extends ReturnType<typeof item> {
    title?: string;
    taskId?: string;
  }
  const disk = new Map<string, Song>([['a', item('a', 1)]]);
  const persistence = {
    loadAll: async () => [...disk.values()],
    load: async (id: string) => disk.get(id),
    put: async (record: Song) => disk.set(record.id, record),
    remove: async (id: string) => disk.delete(id),
    async merge(id: string, changes: Partial<Song>) {
      const stored = disk.get(id);
      if (stored) disk.set(id, { ...stored, ...changes });
      return stored !== undefined;
    },
  };
  const shared = { channel: 'test-songs', persistence };
  const open = () =>
    createPersistentCollection<Song>({ tag: 'musicSongs', persistence, shared, failureMessage: '保存失败' });
  const windows = [open(), open()] as const;
  await Promise.all(windows.map(window => window.hydrate()));
  // Neither window knows of the other's change yet. Each merges just its own field into the stored
  // record; writing whole records would let the later one erase the title or the taskId.
  await Promise.all([windows[0].patch('a', { title: '夜' }), windows[1].patch('a', { taskId: 't' })]);
  const both = { ...item('a', 1), title: '夜', taskId: 't' };
  expect(disk.get('a')).toEqual(both);
  for (const window of windows) await expect.poll(() => window.get('a')).toEqual(both);
  await windows[0].remove('a');
  // Wait until the second window has dropped the record. The patch below then finds nothing in its
  // cache and ends without a write.
  await expect.poll(() => windows[1].list()).toEqual([]);
  // A late change must not bring it back.
  await windows[1].patch('a', { taskId: 'u' });
  expect(disk.size).toBe(0);
});

test("what is written or removed while another window's change is being read stays so", async () => {
  interface Job extends ReturnType<typeof item> {
    film?: string;
  }
  const disk = new Map<string, Job>([
    ['a', item('a', 1)],
    ['b', item('b', 2)],
  ]);
  const persistence = {
    loadAll: async () => [...disk.values()],
    async load(id: string) {
      // The read outlasts the calls made in the same turn, so its answer is older than what the
      // page shows by then.
      await new Promise(resolve => setTimeout(resolve, 5));
      return disk.get(id);
    },
    put: async (record: Job) => disk.set(record.id, record),
    remove: async (id: string) => disk.delete(id),
    merge: async () => true,
  };
  const collection = createPersistentCollection<Job>({
    tag: 'videoJobs',
    persistence,
    shared: { channel: 'test-jobs', persistence },
    failureMessage: '保存失败',
  });
  await collection.hydrate();
  const film = { ...item('a', 1), film: 'asset://film' };
  // Both refreshes read the old rows, since the put and the removal queue behind them. The results
  // are not shown because a whole replacement for that id is on its way; for b that replacement is
  // undefined, so the key's presence counts and not its value.
  await Promise.all([
    collection.refresh('a'),
    collection.put(film),
    collection.refresh('b'),
    collection.remove('b'),
  ]);
  expect([collection.list(), [...disk.values()]]).toEqual([[film], [film]]);
});

test('what was refused and taken back is not written with the next change', async () => {
  interface Toolbox extends ReturnType<typeof item> {
    name?: string;
    note?: string;
  }
  const disk = new Map<string, Toolbox>([['a', item('a', 1)]]);
  let isFull = true;
  const persistence = {
    loadAll: async () => [...disk.values()],
    load: async (id: string) => disk.get(id),
    put: async (record: Toolbox) => disk.set(record.id, record),
    remove: async (id: string) => disk.delete(id),
    async merge(id: string, changes: Partial<Toolbox>) {
      if (isFull) throw new Error('QuotaExceededError');
      disk.set(id, { ...item(id, 1), ...disk.get(id), ...changes });
      return true;
    },
  };
  const collection = createPersistentCollection<Toolbox>({
    tag: 'toolboxes',
    persistence,
    shared: { channel: 'test-toolboxes', persistence },
    failureMessage: '保存失败',
    rollsBack: true,
  });
  await collection.hydrate();
  await expect(collection.patch('a', { name: '新名' })).rejects.toThrow('保存失败');
  isFull = false;
  // Only the note may reach the database. Had the refused name stayed among the unsaved fields,
  // this merge would carry it along, although the page has already gone back to the record without
  // it.
  await collection.patch('a', { note: '备注' });
  expect([collection.list(), [...disk.values()]]).toEqual(Array(2).fill([{ ...item('a', 1), note: '备注' }]));
});

// The two cases take different paths. The new record is missing from the database, so the next
// change must put it whole; the known one is merged, and its unsaved taskId has to go along with
// the film.
test.each([
  ['a new record', undefined],
  ['a newer state of one', item('a', 1)],
])(
  '%s that was refused stays when it is read again, and is stored with the next change',
  async (_, before) => {
    type Job = ReturnType<typeof item> & { taskId?: string; film?: string };
    const disk = new Map<string, Job>(before && [['a', before]]);
    const persistence = {
      loadAll: async () => [...disk.values()],
      load: async (id: string) => disk.get(id),
      put: vi.fn(async (record: Job) => disk.set(record.id, record)),
      remove: async () => {},
      merge: async (id: string, changes: Partial<Job>) =>
        disk.has(id) && Boolean(disk.set(id, { ...item(id, 1), ...disk.get(id), ...changes })),
    };
    const shared = { channel: 'test-batches', persistence };
    const options = { tag: 'studioStore', persistence, shared, failureMessage: '保存失败' };
    const collection = createPersistentCollection<Job>(options);
    await collection.hydrate();
    const job = { ...item('a', 1), taskId: 't' };
    persistence.put.mockRejectedValueOnce(new Error('QuotaExceededError'));
    await expect(collection.put(job)).rejects.toThrow('保存失败');
    // For the new record the read finds nothing, which must not pass for a removal by another
    // window. For the known one it finds the old row, and the unsaved fields are laid over it.
    await collection.refresh('a');
    expect(collection.list()).toEqual([job]);
    await collection.patch('a', { film: 'asset://film' });
    expect([...disk.values()]).toEqual([{ ...job, film: 'asset://film' }]);
  },
);
