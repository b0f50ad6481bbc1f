import { orderDevice } from '@tests/builders/orderBook';
import { expect, test, vi } from 'vitest';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { hostClips } from '../clips/hostClips';
import type { AvatarRecord, NewAvatarInput, PendingClip, PendingClipRequest } from '../records';
import { createAvatarLibrary } from './avatarLibrary';
import { createPendingClipStore, interruptedMessage, type PendingClipOptions } from './pendingClips';
import type { AvatarPersistence, StoredRecord } from './persistence';

type FakeStore = AvatarPersistence & { records: Map<string, StoredRecord>; isBroken: boolean };

/** Keeps copies, as a database does. */
function createStore(...records: StoredRecord[]): FakeStore {
  const held = new Map(records.map(record => [record.id, record]));
  const check = () => {
    if (store.isBroken) throw new Error('quota');
  };
  const store: FakeStore = {
    records: held,
    isBroken: false,
    loadAll: async () => [...held.values()].map(record => structuredClone(record)),
    load: async id => structuredClone(held.get(id)),
    async merge(id, changes) {
      check();
      const found = held.get(id);
      if (found) held.set(id, structuredClone({ ...found, ...changes }));
      return found !== undefined;
    },
    async put(record) {
      check();
      held.set(record.id, structuredClone(record));
    },
    async putAll(all) {
      check();
      for (const record of all) held.set(record.id, structuredClone(record));
    },
    async remove(id) {
      check();
      held.delete(id);
    },
  };
  return store;
}

const face = 'https://media.test/face.png';
const film = 'https://media.test/clip.mp4';
const wish = (more: Partial<NewAvatarInput> = {}): NewAvatarInput => ({
  name: '阿水',
  imageUrl: face,
  voiceId: 'Wise_Woman',
  ...more,
});
const record = (more: Partial<AvatarRecord> = {}): AvatarRecord => ({
  ...wish(),
  id: 'av_old',
  createdAt: 1,
  updatedAt: 1,
  ...more,
});

const library = (persistence: AvatarPersistence, settings: Record<string, string> = {}) =>
  createAvatarLibrary({ persistence, legacy: key => settings[key] ?? null, now: () => 1000 });

test('the library keeps only what will be there after the next start', async () => {
  const store = createStore(
    record(),
    record({ id: 'av_half', originKind: 'image' }),
    record({ id: 'av_still', sourceKind: 'video', videoUrl: film, videoSec: 0 }),
    { id: 'clip_1' },
  );
  const avatars = library(store);
  const early = avatars.create(wish({ name: '早到' }));
  await avatars.hydrate();
  const first = await early;
  expect(avatars.list().map(({ name }) => name)).toEqual(['早到', '阿水']);

  const long = '二十个字的名字二十个字的名字二十个字的名';
  const made = [await avatars.create(wish({ name: long })), await avatars.create(wish({ name: long }))];
  expect(made.map(avatar => avatar?.name)).toEqual([long, `${long.slice(0, 18)} 2`]);
  expect(new Set([first, ...made].map(avatar => avatar?.id)).size).toBe(3);
  expect(await avatars.create(wish({ sourceKind: 'video', videoUrl: 'asset://x' }))).toBeNull();

  expect(await avatars.update('av_old', { name: ' ' })).toBe(false);
  expect(await avatars.update('av_old', { name: `${long}字` })).toBe(false);
  expect(await avatars.update('av_old', { name: ' 阿 海 ' })).toBe(true);
  store.isBroken = true;
  expect(await avatars.update('av_old', { name: '小明' })).toBe(false);
  expect(await avatars.remove('av_old')).toBe(false);
  expect(avatars.list().at(-1)?.name).toBe('阿 海');

  store.isBroken = false;
  const [slowRename, remove] = [avatars.update('av_old', { name: '回来' }), avatars.remove('av_old')];
  expect([await slowRename, await remove]).toEqual([true, true]);
  const later = library(store);
  await later.hydrate();
  // Those of the same millisecond may change places.
  expect(new Set(later.list())).toEqual(new Set(avatars.list()));
  expect(later.list().map(({ name }) => name)).not.toContain('回来');
});

test.each([
  ['a list is taken over once', JSON.stringify([record(), { id: 'av_bad' }]), {}, 1],
  ['no JSON', '{', {}, 0],
  ['no list', '{}', {}, 0],
  ['moved by an earlier version', JSON.stringify([record()]), { orvex_avatar_library_migrated: '1' }, 0],
])('the old settings: %s', async (_, old, more, count) => {
  const store = createStore();
  const settings = { orvex_avatar_library: old, ...more };
  store.isBroken = true;
  await library(store, settings).hydrate();
  store.isBroken = false;
  const avatars = library(store, settings);
  await avatars.hydrate();
  expect(avatars.list()).toHaveLength(count);
  await Promise.all(avatars.list().map(({ id }) => avatars.remove(id)));
  const later = library(store, settings);
  await later.hydrate();
  expect(later.list()).toEqual([]);
});

test('what one window changes is told to the others when it is stored', async () => {
  const store = createStore();
  const other = library(store);
  const own = library(store);
  const made = await own.create(wish());
  await expect.poll(other.list).toEqual([made]);
  store.isBroken = true;
  expect(await own.remove(made?.id ?? '')).toBe(false);
  expect([own.list(), other.list()]).toEqual([[made], [made]]);
});

test('a library that could not be read says so, and is read again', async () => {
  const store = createStore(record());
  const { loadAll } = store;
  store.loadAll = () => Promise.reject(new Error('closed'));
  const avatars = library(store);
  await avatars.hydrate();
  expect([avatars.ready, avatars.available, avatars.list()]).toEqual([true, false, []]);
  store.loadAll = loadAll;
  await avatars.hydrate();
  expect([avatars.available, avatars.list().length]).toEqual([true, 1]);

  // Another window has renamed it.
  store.records.set('av_old', record({ name: '新名' }));
  store.isBroken = true;
  expect(await avatars.update('av_old', { voiceId: 'Calm_Woman' })).toBe(false);
  expect(store.records.get('av_old')).toMatchObject({ name: '新名' });
});

const request: PendingClipRequest = {
  name: '阿水',
  voiceId: 'Wise_Woman',
  coverUrl: face,
  input: { originKind: 'image', originUrl: face, voiceId: 'Wise_Woman', script: '你好' },
};
const clip = { videoUrl: film, videoSec: 4, audioSec: 4 };
const task = { taskId: 'infinitetalk:1', startedAt: Date.now(), audioSec: 4 };
const job = (more: Partial<PendingClip> = {}): PendingClip => ({
  id: 'clip_old',
  status: 'running',
  createdAt: 1,
  request,
  ...more,
});

/** Locks that all windows of a test share. */
function createLocks() {
  const held = new Map<string, Promise<unknown>>();
  return async <Result>(name: string, work: () => Promise<Result>): Promise<Result> => {
    const done = (held.get(name) ?? Promise.resolve()).then(work);
    held.set(
      name,
      done.catch(() => {}),
    );
    return done;
  };
}

function clips(persistence: AvatarPersistence, options: Partial<PendingClipOptions> = {}) {
  const { book } = orderDevice().openPage();
  const save = vi.fn(async (_: NewAvatarInput) => true);
  const generate = vi.fn<PendingClipOptions['generate']>(async () => clip);
  const store = createPendingClipStore({
    persistence,
    generate,
    save,
    book,
    lock: createLocks(),
    ...options,
  });
  return { store, save, generate };
}

const ended = (store: ReturnType<typeof createPendingClipStore>) =>
  new Promise<PendingClip>(resolve => {
    const stop = store.onSettled(settled => {
      stop();
      resolve(settled);
    });
  });

test('a clip becomes a digital human, and only saving is repeated when that failed', async () => {
  const database = createStore();
  const save = vi.fn(async () => false);
  const { store, generate } = clips(database, { save });
  const id = store.start({ ...request, lineage: { studioImageId: 'si_1' } });
  expect(await ended(store)).toMatchObject({
    status: 'failed',
    clip,
    error: expect.stringContaining('存入'),
  });
  expect(database.records.get(id)).toMatchObject({ status: 'failed', clip });
  save.mockResolvedValue(true);
  store.retry(id);
  store.retry(id);
  expect(await ended(store)).toMatchObject({ status: 'done' });
  expect([generate.mock.calls.length, save.mock.calls.length]).toEqual([1, 2]);
  expect(save).toHaveBeenLastCalledWith(
    expect.objectContaining({ sourceKind: 'video', videoUrl: film, originUrl: face, studioImageId: 'si_1' }),
  );
  await store.settled();
  expect(database.records.size).toBe(0);
  store.dismiss(id);
  expect(store.list()).toEqual([]);
});

test('a clip that a full disk refuses is still there once there is room, and is not made again', async () => {
  const database = createStore();
  const generate = vi.fn<PendingClipOptions['generate']>(async () => {
    database.isBroken = true;
    return clip;
  });
  const { store } = clips(database, { generate, save: async () => !database.isBroken });
  const id = store.start(request);
  expect(await ended(store)).toMatchObject({ status: 'failed', clip });
  database.isBroken = false;
  store.retry(id);
  expect(await ended(store)).toMatchObject({ status: 'done' });
  expect([generate.mock.calls.length, database.records.size]).toEqual([1, 0]);
});

test.each([
  ['an outage', new Error('网络中断'), task],
  ["the upstream's failure", new TaskFailedError('生成失败: 违规'), undefined],
])('after %s the task is asked for again, or ordered anew', async (_, failure, kept) => {
  const database = createStore();
  const generate = vi.fn<PendingClipOptions['generate']>(async (_input, run) => {
    if (!run.task) await run.onTask(task);
    // What is waited for is stored.
    expect(database.records.values().next().value).toMatchObject({ task });
    if (generate.mock.calls.length === 1) throw new Error('合成失败', { cause: failure });
    return clip;
  });
  const { store } = clips(database, { generate });
  const id = store.start(request);
  expect(await ended(store)).toMatchObject({ status: 'failed', task: kept });
  store.retry(id);
  expect(await ended(store)).toMatchObject({ status: 'done' });
  expect(generate.mock.calls[1]?.[1].task).toEqual(kept);
});

test('after a restart what was ordered arrives, and the rest says what became of it', async () => {
  const database = createStore(
    record(),
    job({ task }),
    job({ id: 'clip_lost', createdAt: 2 }),
    job({ id: 'clip_made', createdAt: 3, clip }),
    job({ id: 'clip_other', createdAt: 4, task: { ...task, accountId: 'somebody' } }),
  );
  const { store, generate } = clips(database);
  const arrived = ended(store);
  await store.hydrate();
  expect(await arrived).toMatchObject({ id: 'clip_old', status: 'done' });
  await store.settled();
  expect(store.list().map(({ status, error }) => error ?? status)).toEqual([
    'done',
    interruptedMessage,
    '软件关闭时底片已生成、还没存进数字人库，点重试即可存入',
    'running',
  ]);
  expect(generate).toHaveBeenCalledTimes(1);
  expect(database.records.get('clip_lost')).toMatchObject({ status: 'failed' });
});

test('a clip whose studio was closed before its film was ordered goes on, and pays for its voice once', async () => {
  const database = createStore();
  const device = orderDevice();
  const charged = vi.fn();
  const speaks: PendingClipOptions['generate'] = async (_input, { run }) => {
    await run.order<never, string>(
      { name: 'test.voice' },
      {
        wish: 'voice',
        async send({ order }) {
          await order.leaves();
          charged();
          return 'asset://voice.mp3';
        },
      },
    );
    return clip;
  };
  const first = device.openPage();
  const cutOff = vi.fn<PendingClipOptions['generate']>(async (...args) => {
    await speaks(...args);
    return new Promise(() => {});
  });
  clips(database, { book: first.book, generate: cutOff }).store.start(request);
  await vi.waitFor(() => expect([...device.orders.values()]).toMatchObject([{ state: 'fetched' }]), 10_000);
  first.kill();

  const { store, save } = clips(database, { book: device.openPage().book, generate: speaks });
  const arrived = ended(store);
  await store.hydrate();
  expect(await arrived).toMatchObject({ status: 'done' });
  expect([charged.mock.calls.length, save.mock.calls.length]).toEqual([1, 1]);
});

test('a second window leaves a running job alone, and hears what became of it', async () => {
  const database = createStore();
  const lock = createLocks();
  let render: undefined | ((made: typeof clip) => void);
  const first = clips(database, { lock, generate: () => new Promise(resolve => (render = resolve)) });
  first.store.start(request);
  await vi.waitFor(() => expect(render).toBeDefined(), 10_000);
  const second = clips(database, { lock });
  await second.store.hydrate();
  expect(second.store.list()).toMatchObject([{ status: 'running' }]);
  render?.(clip);
  await vi.waitFor(() => expect(second.store.list()).toEqual([]), 10_000);
  expect([second.generate.mock.calls.length, second.save.mock.calls.length]).toEqual([0, 0]);
});

test('a job is shown in the other window at once, which brings it home when the first is closed, and pays nothing', async () => {
  const database = createStore();
  const device = orderDevice();
  const charged = vi.fn();
  let render = (_: typeof clip) => {};
  const film = new Promise<typeof clip>(resolve => (render = resolve));
  const generate: PendingClipOptions['generate'] = (_input, { run, task: known, onTask }) =>
    run.order<typeof task, typeof clip>(
      { name: 'test.clip', collect: () => film },
      {
        wish: 'clip',
        known,
        async send({ order, accepted }) {
          await order.leaves();
          charged();
          await accepted(task);
          await onTask(task);
          return undefined;
        },
      },
    );
  const open = () => {
    const { book, hold: lock, kill } = device.openPage();
    return { ...clips(database, { book, lock, generate }), kill };
  };
  const [first, second] = [open(), open()];
  await Promise.all([first.store.hydrate(), second.store.hydrate()]);
  first.store.start(request);
  await vi.waitFor(() => expect(second.store.list()).toMatchObject([{ status: 'running', task }]), 10_000);
  first.kill();
  render(clip);
  expect(await ended(second.store)).toMatchObject({ status: 'done' });
  expect([charged.mock.calls.length, first.save.mock.calls.length, second.save.mock.calls.length]).toEqual([
    1, 0, 1,
  ]);
});

test('a window that takes over a job of another account leaves it to that account', async () => {
  const device = orderDevice();
  const [first, second] = [device.openPage(), device.openPage()];
  const database = createStore(job());
  const { store, generate } = clips(database, { book: second.book, lock: second.hold });
  void first.hold('avatar-clip:clip_old', () => new Promise(() => {}));
  await store.hydrate();
  // The other window has ordered it, and is closed after somebody else has logged in.
  database.records.set('clip_old', job({ task: { ...task, accountId: 'somebody' } }));
  first.kill();
  await vi.waitFor(() => expect(store.list()[0]?.task).toBeDefined());
  await store.settled();
  expect([store.list()[0]?.status, generate.mock.calls.length]).toEqual(['running', 0]);
});

test('jobs whose orders can’t be read say so, and are not tried without end', async () => {
  const isBegun = vi.fn(() => Promise.reject(new Error('数据库已损坏')));
  const { book } = orderDevice().openPage();
  const database = createStore(job(), job({ id: 'clip_other', createdAt: 2 }));
  const { store } = clips(database, { book: { ...book, isBegun } });
  await store.hydrate();
  await vi.waitFor(() => expect(store.list()).toMatchObject(Array(2).fill({ error: '数据库已损坏' })));
  expect(isBegun).toHaveBeenCalledTimes(2);
});

test('a clip that could not be uploaded gets its lasting address as soon as it can', async () => {
  const avatars = library(createStore());
  await avatars.create(
    wish({ sourceKind: 'video', videoUrl: film, isUnhosted: true, ownCopy: 'asset://film.mp4' }),
  );
  const lock = <Result>(_name: string, job: () => Promise<Result>) => job();
  await hostClips(avatars, { lock, rehost: () => Promise.reject(new Error('未配置 api_key')) });
  expect(avatars.list()).toMatchObject([{ videoUrl: film, isUnhosted: true }]);
  const kept = 'https://media.test/kept.mp4';
  // The maker has deleted it by then.
  const rehost = (address: string) =>
    address === film ? Promise.reject(new Error('404')) : Promise.resolve(kept);
  await hostClips(avatars, { lock, rehost });
  expect(avatars.list()).toEqual([expect.not.objectContaining({ ownCopy: expect.anything() })]);
  expect(avatars.list()[0]?.videoUrl).toBe(kept);
});
