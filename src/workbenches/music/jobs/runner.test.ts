import { orderDevice } from '@tests/builders/orderBook';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSerialQueue } from '@/common/async';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { submitPaid } from '@/models/transport/deliveryOutcome';
import { TransportError } from '@/models/transport/errors';
import { replacePause } from '@/models/transport/pause';
import type { SharedPersistence } from '@/storage/collections/databases';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import type { CreateSongInput, MusicAudioRef, MusicWork, RemixSongInput } from '../model/musicWork';
import { createMusicJobRunner } from './createMusicJobRunner';
import type { MusicGateway } from './gatewayClient';
import type { MusicRequest } from './requests';
import type { JobCollaborators } from './songRun';

/** A disk that outlives the pages which use it, and can be full. */
function openDisk() {
  const records = new Map<string, MusicWork>();
  const disk = Object.assign(orderDevice(), { records });
  const check = () => {
    if (disk.isFull) throw new Error('disk full');
  };
  const persistence: SharedPersistence<MusicWork> = {
    loadAll: async () => [...records.values()],
    load: async id => records.get(id),
    async put(record) {
      check();
      records.set(record.id, structuredClone(record));
    },
    async merge(id, changes) {
      check();
      const stored = records.get(id);
      if (stored) records.set(id, { ...stored, ...structuredClone(changes) });
      return stored !== undefined;
    },
    remove: async id => records.delete(id),
  };
  return Object.assign(disk, { persistence });
}

type Disk = ReturnType<typeof openDisk>;

const forever = () => new Promise<never>(() => {});
const done = { status: 'SUCCESS', resultUrl: 'https://maker.test/a.mp3' };

/** A page with its own memory. Closing it ends whatever it was doing. */
function openPage(disk: Disk, { wait, submit, ...others }: Partial<MusicGateway & JobCollaborators> = {}) {
  const { persistence } = disk;
  const store = createPersistentCollection<MusicWork>({
    tag: 'musicSongs',
    persistence,
    shared: { channel: crypto.randomUUID(), persistence },
    failureMessage: '作品保存到本地失败',
  });
  const ordered: MusicRequest[] = [];
  const waitFor = vi.fn(wait ?? (async () => done));
  const { book, kill } = disk.openPage();
  const runner = createMusicJobRunner({
    book,
    store,
    now: Date.now,
    rand: () => 0.5,
    api: {
      submit: (request, payment) =>
        submitPaid(payment.order, async () => {
          ordered.push(request);
          return submit ? submit(request, payment) : `task-${ordered.length}`;
        }),
      wait: waitFor,
      toPublicUrl: async url => url.replace('asset://', 'https://cdn.test/'),
    },
    media: {
      persistRemoteAudio: async url => ({ assetUrl: `asset://${url.split('/').pop()}`, remoteUrl: url }),
      asMp3: async audio => audio,
      stretchAudio: async () => ({ assetUrl: 'asset://stretched.mp3' }),
      analyzeAudio: async () => ({ durationSec: 120, bpm: 100 }),
    },
    text: { genLyrics: async () => '[主歌]\n词', genTitle: async () => '歌名', suggestBpm: async () => 132 },
    withLock: (_, work) => work(),
    ...others,
  });
  const song = (id: string) => store.get(id) as MusicWork;
  return { runner, store, ordered, song, waitFor, kill };
}

const wish: CreateSongInput = {
  model: 'minimax-2.6',
  prompt: '雨后的江南',
  style: '国风',
  title: '',
  lyrics: '',
  instrumental: false,
  textModelId: 'gpt',
};

test('a song gets its words and its name, is ordered once, and is stored as finished', async () => {
  const disk = openDisk();
  const { runner, ordered, song } = openPage(disk);
  const id = await runner.startCreate(wish);
  expect(disk.records.get(id)).toMatchObject({ status: 'generating', phase: '正在作词' });
  await runner.settled(id);
  expect(song(id)).toMatchObject({
    status: 'done',
    title: '歌名',
    lyrics: '[主歌]\n词',
    audio: { assetUrl: 'asset://a.mp3' },
    bpm: 100,
  });
  expect(song(id).job).toBeUndefined();
  expect(ordered).toHaveLength(1);
  expect(ordered[0]?.body).toMatchObject({ lyrics: '[Verse]\n词', extra: { format: 'mp3' } });
});

test('the second song of an order that brings two is kept as well, once, and never holds up the first', async () => {
  const results = ['1.mp3', '1.jpeg', '2.mp3', '2.jpeg'].map(name => ({ url: `https://maker.test/${name}` }));
  const { runner, store } = openPage(openDisk(), { wait: async () => ({ ...done, results }) });
  const id = await runner.startCreate({ ...wish, model: 'suno-v5', title: '夜', lyrics: '词' });
  await runner.settled(id);
  expect(store.list().map(({ title, status, audio }) => [title, status, audio?.assetUrl])).toEqual(
    expect.arrayContaining([
      ['夜', 'done', 'asset://1.mp3'],
      ['夜', 'done', 'asset://2.mp3'],
    ]),
  );
  expect(store.list()).toHaveLength(2);
  expect(store.get(id)?.audio).not.toHaveProperty('second');

  const media = {
    persistRemoteAudio: async (url: string) => {
      if (url.endsWith('2.mp3')) throw new Error('HTTP 404');
      return { assetUrl: 'asset://1.mp3' };
    },
    asMp3: async (audio: MusicAudioRef) => audio,
    stretchAudio: async (audio: MusicAudioRef) => audio,
    async analyzeAudio({ assetUrl }: MusicAudioRef) {
      if (!assetUrl.startsWith('asset:')) throw new Error('unplayable');
      return { durationSec: 120 };
    },
  };
  const page = openPage(openDisk(), { wait: async () => ({ ...done, results }), media });
  const first = await page.runner.startCreate({ ...wish, model: 'suno-v5', title: '夜', lyrics: '词' });
  await page.runner.settled(first);
  expect(page.store.list().map(({ status, audio }) => [status, audio?.assetUrl])).toEqual(
    expect.arrayContaining([
      ['done', 'asset://1.mp3'],
      ['done', 'https://maker.test/2.mp3'],
    ]),
  );
});

test('both songs of an order reach a disk that was full when they came', async () => {
  const disk = openDisk();
  const makeRoom = async () => {
    disk.isFull = false;
  };
  onTestFinished(replacePause(makeRoom));
  const results = ['1.mp3', '2.mp3'].map(name => ({ url: `https://maker.test/${name}` }));
  const { runner } = openPage(disk, {
    async wait() {
      disk.isFull = true;
      return { ...done, results };
    },
  });
  const id = await runner.startCreate({ ...wish, model: 'suno-v5', title: '夜', lyrics: '词' });
  await runner.settled(id);
  expect([...disk.records.values()].map(({ status, audio }) => [status, audio?.assetUrl]).sort()).toEqual([
    ['done', 'asset://1.mp3'],
    ['done', 'asset://2.mp3'],
  ]);
});

test('nothing is ordered for a song that the disk doesn’t take, at the start or later', async () => {
  const disk = openDisk();
  disk.isFull = true;
  const page = openPage(disk);
  await expect(page.runner.startCreate(wish)).rejects.toThrow('作品保存到本地失败');
  expect(page.store.list()).toEqual([]);

  disk.isFull = false;
  const genLyrics = async () => {
    disk.isFull = true;
    return '词';
  };
  const later = openPage(disk, {
    text: { genLyrics, genTitle: async () => '', suggestBpm: async () => undefined },
  });
  const id = await later.runner.startCreate(wish);
  await later.runner.settled(id);
  expect(later.song(id).status).toBe('failed');
  expect([...page.ordered, ...later.ordered]).toEqual([]);
  // Else the book would go on trying, and telling of it, until the tests end.
  disk.isFull = false;
});

test('after a restart an ordered song is waited for, and one whose order is uncertain says so', async () => {
  const disk = openDisk();
  const first = openPage(disk, { wait: forever });
  const ordered = await first.runner.startCreate(wish);
  await vi.waitFor(() => expect(disk.records.get(ordered)?.job?.steps.at(-1)?.taskId).toBe('task-1'), 10_000);
  const cutOff = openPage(disk, { submit: forever });
  const uncertain = await cutOff.runner.startCreate(wish);
  await vi.waitFor(() => expect(cutOff.ordered).toHaveLength(1), 10_000);
  first.kill();
  cutOff.kill();

  const next = openPage(disk);
  await next.runner.resumeAll();
  await Promise.all([ordered, uncertain].map(next.runner.settled));
  expect(next.ordered).toEqual([]);
  expect(next.waitFor.mock.calls.map(([taskId]) => taskId)).toEqual(['task-1']);
  expect(next.song(ordered).status).toBe('done');
  expect(next.song(uncertain)).toMatchObject({
    status: 'failed',
    failReason: expect.stringContaining('不确定是否已扣费'),
    failRaw: expect.stringMatching(/^提交结果未知，请核对消费记录后再重试：/),
  });
});

test('a song that is found without a network waits for it', async () => {
  onTestFinished(replacePause(async () => {}));
  const disk = openDisk();
  const text = { genTitle: async () => '', suggestBpm: async () => undefined };
  const writing = vi.fn(forever);
  const first = openPage(disk, { text: { ...text, genLyrics: writing } });
  const id = await first.runner.startCreate(wish);
  await vi.waitFor(() => expect(writing).toHaveBeenCalled());
  first.kill();
  const offline = () => new TransportError('网络未连接', 'ERR_INTERNET_DISCONNECTED');
  const genLyrics = vi.fn(async () => '词').mockRejectedValueOnce(offline());
  const submit = vi.fn(async () => 'task').mockRejectedValueOnce(offline());
  const next = openPage(disk, { text: { ...text, genLyrics }, submit });
  await next.runner.resumeAll();
  await next.runner.settled(id);
  expect(next.song(id)).toMatchObject({ status: 'done', lyrics: '词' });
});

test('a retry waits for the task that is paid for, and orders anew only what the maker has refused', async () => {
  const disk = openDisk();
  const answers = [new Error('超时'), new TaskFailedError('内容违规')];
  const { runner, ordered, song } = openPage(disk, {
    async wait() {
      const failure = answers.shift();
      if (failure) throw failure;
      return done;
    },
  });
  const id = await runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await runner.settled(id);
  expect(song(id)).toMatchObject({ status: 'failed', failRaw: '超时' });
  await runner.retry(id, null);
  await runner.settled(id);
  expect(song(id)).toMatchObject({ status: 'failed', failRaw: '内容违规' });
  expect(ordered).toHaveLength(1);
  await runner.retry(id, null);
  await runner.settled(id);
  expect(song(id).status).toBe('done');
  expect(song(id).failReason).toBeUndefined();
  expect(ordered).toHaveLength(2);
  await expect(runner.retry(id, null)).rejects.toThrow('只有失败的作品可以重试');
});

test('a song that two windows try again at once is ordered and made once', async () => {
  const disk = openDisk();
  const inTurn = createSerialQueue();
  const withLock: JobCollaborators['withLock'] = (name, work) => inTurn(name, work);
  const failing = openPage(disk, { wait: () => Promise.reject(new TaskFailedError('内容违规')) });
  const id = await failing.runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await failing.runner.settled(id);
  const windows = [openPage(disk, { withLock }), openPage(disk, { withLock })] as const;
  await Promise.all(windows.map(({ store }) => store.hydrate()));
  const retries = windows.map(({ runner }) => runner.retry(id, null));
  await expect(retries[1]).rejects.toThrow('只有失败的作品可以重试');
  await windows[0].runner.settled(id);
  expect(disk.records.get(id)?.status).toBe('done');
  expect(windows.flatMap(({ ordered }) => ordered)).toHaveLength(1);
});

test('a side file that can’t be had holds up neither the tracks nor what a later start fetches, also once the next split has failed', async () => {
  const disk = openDisk();
  const page = (missing: string[]) =>
    openPage(disk, {
      wait: async () => ({
        ...done,
        results: ['vocals.mp3', 'notes.mid', 'all.zip'].map(name => ({ url: `https://maker.test/${name}` })),
      }),
      media: {
        async persistRemoteAudio(url, kind) {
          if (kind && missing.includes(kind)) throw new Error('HTTP 403');
          return { assetUrl: `asset://${url.split('/').pop()}`, remoteUrl: url };
        },
        asMp3: forever,
        stretchAudio: forever,
        analyzeAudio: async () => ({ durationSec: 120, bpm: 100 }),
      },
    });
  const { runner, song } = page(['midi', 'archive']);
  const id = await runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await runner.settled(id);
  await runner.startStems(id, '5');
  await runner.settled(id);
  expect(song(id).stems).toMatchObject({
    status: 'done',
    tracks: [{ audio: { assetUrl: 'asset://vocals.mp3' } }],
    archive: { assetUrl: 'https://maker.test/all.zip' },
  });

  const next = page(['midi']);
  await next.runner.resumeAll();
  await next.runner.settled(id);
  expect(next.song(id).stems).toMatchObject({
    midi: { assetUrl: 'https://maker.test/notes.mid' },
    archive: { assetUrl: 'asset://all.zip' },
  });

  const last = page([]);
  await last.store.hydrate();
  const { stems } = last.song(id);
  await last.store.patch(id, { stems: stems && { ...stems, status: 'failed', prevMode: '5' } });
  await last.runner.resumeAll();
  await last.runner.settled(id);
  expect(last.song(id).stems).toMatchObject({ status: 'failed', midi: { assetUrl: 'asset://notes.mid' } });
});

test('a split that is asked for again while the song is still being downloaded is paid for once', async () => {
  const { runner, store, ordered } = openPage(openDisk(), { withLock: createSerialQueue() });
  const id = await runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await runner.settled(id);
  await store.patch(id, { audio: { assetUrl: 'https://maker.test/a.mp3' } });
  const paid = ordered.length;

  await runner.resumeAll();
  const presses = [runner.startStems(id, '5'), runner.startStems(id, '5')];
  await Promise.allSettled(presses);
  await runner.settled(id);
  expect(ordered).toHaveLength(paid + 1);
  await expect(presses[1]).rejects.toThrow('正在分离中');
});

test('a split that two windows ask for while the song is still being downloaded is paid for once', async () => {
  const disk = openDisk();
  const withLock: JobCollaborators['withLock'] = createSerialQueue();
  const windows = [openPage(disk, { withLock }), openPage(disk, { withLock })] as const;
  const [{ runner }] = windows;
  const id = await runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await runner.settled(id);
  void withLock(`music:${id}`, () => new Promise(resolve => setTimeout(resolve, 20)));
  await Promise.allSettled(windows.map(window => window.runner.startStems(id, '5')));
  await Promise.all(windows.map(window => window.runner.settled(id)));
  expect(windows.flatMap(({ ordered }) => ordered)).toHaveLength(2);
  // Another take of it is another split.
  await runner.startStems(id, '5');
  await runner.settled(id);
  expect(windows.flatMap(({ ordered }) => ordered)).toHaveLength(3);
});

test('a split that has waited for another window keeps the file that was stored there', async () => {
  const disk = openDisk();
  const made = openPage(disk);
  const id = await made.runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await made.runner.settled(id);
  await made.store.patch(id, { audio: { assetUrl: 'https://maker.test/a.mp3' } });

  const audio = { assetUrl: 'asset://a.mp3' };
  const { runner } = openPage(disk, {
    async withLock(_, work) {
      await disk.persistence.merge(id, { audio });
      return work();
    },
  });
  await runner.startStems(id, '5');
  expect(disk.records.get(id)).toMatchObject({ audio, stems: { status: 'generating' } });
});

test('a cancelled song is gone, and its chain writes nothing more', async () => {
  const disk = openDisk();
  const { runner, store } = openPage(disk, {
    wait: forever,
  });
  const id = await runner.startCreate({ ...wish, title: '夜', lyrics: '词' });
  await vi.waitFor(() => expect(disk.records.get(id)?.job?.steps.at(-1)?.taskId).toBeTruthy(), 10_000);
  await runner.cancel(id);
  await runner.settled(id);
  expect(store.list()).toEqual([]);
  expect(disk.records.size).toBe(0);
});

test('a remix is brought to its tempo; a split keeps the old tracks until the new ones are there', async () => {
  const disk = openDisk();
  let results = [{ url: 'https://maker.test/vocals.mp3' }, { url: 'https://maker.test/notes.mid' }];
  let failure: Error | undefined;
  const { runner, ordered, song } = openPage(disk, {
    async wait() {
      if (failure) throw failure;
      return { ...done, results };
    },
  });
  const sourceId = await runner.startCreate({ ...wish, title: '夜', lyrics: '原词原词原词原词原词' });
  await runner.settled(sourceId);
  const remix: RemixSongInput = {
    source: song(sourceId),
    mode: 'melody',
    keepLyrics: true,
    keepVoice: false,
    tempo: '110-140',
    prompt: '更快',
    style: '',
    title: ' ',
    lyrics: '',
    textModelId: null,
  };
  const id = await runner.startRemix(remix);
  await runner.settled(id);
  expect(song(id)).toMatchObject({
    title: '夜（改编版）',
    engine: 'minimax-cover',
    audio: { assetUrl: 'asset://stretched.mp3' },
    remix: { targetBpm: 110 },
    durationSec: 109.09,
  });

  await runner.startStems(id, '5');
  await runner.settled(id);
  expect(song(id).stems).toMatchObject({ status: 'done', tracks: [{ name: 'vocals.mp3' }] });
  const paid = ordered.length;
  failure = new Error('断线');
  await runner.startStems(id, '12');
  await runner.settled(id);
  expect(song(id).stems).toMatchObject({
    status: 'failed',
    prevMode: '5',
    tracks: [{ name: 'vocals.mp3' }],
  });
  failure = undefined;
  results = [{ url: 'https://maker.test/all.zip' }];
  await runner.startStems(id, '12');
  await runner.settled(id);
  expect(song(id).stems).toMatchObject({ status: 'done', mode: '12', tracks: [], archive: {} });
  expect(ordered).toHaveLength(paid + 1);
});
