import { orderDevice } from '@tests/builders/orderBook';
import { expect, test, vi } from 'vitest';
import type { SharedPersistence } from '@/storage/collections/databases';
import { RefusedMediaError } from '@/storage/media/assetBytes';
import { nameTakenMessage } from '../names';
import { avatarFormOf, avatarFormProblem, clipRequestOf } from './create/avatarForm';
import { composePortraitPrompt } from './portraits/prompt';
import {
  type PortraitDeps,
  portraitKind,
  restyleBusy,
  resumePortraits,
  startPortraitBatch,
} from './portraits/runPortraits';
import type { PortraitBatch, PortraitRequest, PortraitTask, StudioImage } from './records';
import { createAvatarStudioStore } from './store/studioStore';
import { cleanModelAnswer } from './texts/cleanModelAnswer';
import { readSuggestion } from './texts/studioTexts';
import { addPhraseOnce, composeDescription, pickRandomTags, restyleGroups } from './vocabulary/tags';
import { vocabularyTabs } from './vocabulary/vocabulary';

function memory<Item extends { id: string }>(
  ...items: Item[]
): SharedPersistence<Item> & { items: Map<string, Item> } {
  const held = new Map(items.map(item => [item.id, item]));
  return {
    items: held,
    loadAll: async () => [...held.values()],
    put: async item => void held.set(item.id, structuredClone(item)),
    remove: async id => void held.delete(id),
    load: async id => structuredClone(held.get(id)),
    async merge(id, changes) {
      const stored = held.get(id);
      if (stored) held.set(id, structuredClone({ ...stored, ...changes }));
      return stored !== undefined;
    },
  };
}

function studio({ batches = memory<PortraitBatch>(), images = memory<StudioImage>() } = {}) {
  const store = createAvatarStudioStore({ batches, images });
  const services = {
    collect: vi.fn(async ({ model }: PortraitTask) => ({ url: 'https://gateway.test/collected.png', model })),
    rehost: vi.fn(async (address: string) => address.replace('gateway', 'stored')),
    keepLocally: vi.fn(async () => 'asset://kept.png'),
  };
  const draw = vi.fn(async () => 'https://gateway.test/picture.png');
  const deps: PortraitDeps = {
    store,
    kind: portraitKind(services),
    send: async (_payment, { model }) => ({ url: await draw(), model }),
    book: orderDevice().openPage().book,
    lock: (_name, job) => job(),
  };
  return { store, deps, draw, services, batches, images };
}

const request = (changes: Partial<PortraitRequest> = {}): PortraitRequest => ({
  kind: 'compose',
  description: ' 女主播 ',
  params: { model: 'parlo-image-2-lp', ratio: '9:16', count: 4 },
  ...changes,
});

const task = { taskId: 't1', startedAt: Date.now(), pollType: 'gateway-image', model: 'm' } as PortraitTask;

test('four portraits of which one fails and one can not be uploaded: each is stored as it arrives', async () => {
  const { store, deps, draw, services, batches } = studio();
  const finish: (() => void)[] = [];
  draw.mockImplementation(async () => {
    const turn = finish.length;
    await new Promise<void>(resolve => finish.push(resolve));
    if (turn === 1) throw new Error('余额不足');
    return turn === 2 ? 'data:image/png;base64,AA' : `https://gateway.test/${turn}.png`;
  });
  services.rehost.mockImplementation(async (address: string) => {
    if (address.startsWith('data:')) throw new Error('offline');
    return address.replace('gateway', 'stored');
  });
  const outcome = startPortraitBatch(request(), deps);
  if (!outcome.ok) throw new Error(outcome.message);
  const stored = () => batches.items.get(outcome.batchId)?.images;
  await vi.waitFor(() => expect(stored()).toEqual([{}, {}, {}, {}]), 10_000);
  finish[0]?.();
  // A crash now would lose no picture that is paid for.
  await vi.waitFor(() => expect(stored()?.[0]).toEqual({ url: 'https://stored.test/0.png' }), 10_000);
  expect(store.isRunning(outcome.batchId)).toBe(true);
  for (const end of finish) end();
  await vi.waitFor(() => expect(store.isRunning(outcome.batchId)).toBe(false), 10_000);
  expect(stored()).toEqual([
    { url: 'https://stored.test/0.png' },
    { error: expect.stringContaining('余额') },
    { url: 'asset://kept.png', isUnhosted: true },
    { url: 'https://stored.test/3.png' },
  ]);
});

test('nobody waits for a late answer longer than some minutes, and its picture lands all the same', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { store, deps, draw } = studio();
  let finish = (_url: string) => {};
  draw.mockReturnValue(
    new Promise<string>(resolve => {
      finish = resolve;
    }),
  );
  const outcome = startPortraitBatch(request({ params: { ...request().params, count: 1 } }), deps);
  if (!outcome.ok) throw new Error(outcome.message);
  const cell = () => store.batch(outcome.batchId)?.images[0];
  await vi.advanceTimersByTimeAsync(360_000);
  expect(cell()).toEqual({ error: expect.stringContaining('生成超时') });
  expect(store.isRunning(outcome.batchId)).toBe(false);
  finish('https://gateway.test/late.png');
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(cell()).toEqual({ url: 'https://stored.test/late.png' }), 10_000);
});

test('a picture whose site is down is fetched as soon as that answers', async () => {
  const { store, deps, services } = studio();
  services.rehost.mockRejectedValueOnce(new RefusedMediaError('HTTP 503', 503));
  services.keepLocally.mockRejectedValueOnce(new RefusedMediaError('HTTP 503', 503));
  const outcome = startPortraitBatch(request({ params: { ...request().params, count: 1 } }), deps);
  if (!outcome.ok) throw new Error(outcome.message);
  const cell = () => store.batch(outcome.batchId)?.images[0];
  await vi.waitFor(() => expect(cell()).toEqual({ url: 'https://stored.test/picture.png' }), 10_000);
});

test('after a restart ordered pictures are asked for, and the others say that they were interrupted', async () => {
  const left: PortraitBatch = {
    ...request(),
    id: 'sb_1',
    createdAt: 1,
    prompt: '女主播',
    images: [{ url: 'https://stored.test/0.png' }, { task }, {}, { task: { ...task, accountId: 'other' } }],
  };
  const { store, deps, draw, services } = studio({ batches: memory(left) });
  await store.hydrate();
  await resumePortraits(deps);
  expect(services.collect).toHaveBeenCalledExactlyOnceWith(task, expect.anything(), undefined);
  expect(draw).not.toHaveBeenCalled();
  expect(store.batch('sb_1')?.images).toMatchObject([
    { url: 'https://stored.test/0.png' },
    { url: 'https://stored.test/collected.png' },
    { error: expect.stringContaining('没有完成') },
    { error: expect.stringContaining('提交任务的账号'), task: { taskId: 't1' } },
  ]);
});

test("pictures that another window has drawn stay when they can't be read for a moment", async () => {
  const left: PortraitBatch = { ...request(), id: 'sb_1', createdAt: 1, prompt: '女主播', images: [{}] };
  const { store, deps, batches } = studio({ batches: memory(left) });
  await store.hydrate();
  const drawn = { ...left, images: [{ url: 'https://stored.test/0.png' }] };
  batches.items.set(left.id, drawn);
  const { loadAll } = batches;
  batches.loadAll = () => Promise.reject(new Error('the database is closing'));
  await resumePortraits(deps);
  batches.loadAll = loadAll;
  expect(batches.items.get(left.id)).toEqual(drawn);
  await resumePortraits(deps);
  expect(store.batch(left.id)).toEqual(drawn);
});

test('a picture that one window hosts leaves those alone that another one has drawn since', async () => {
  const left: PortraitBatch = { ...request(), id: 'sb_1', createdAt: 1, prompt: '女主播', images: [{}, {}] };
  const batches = memory(left);
  const [drawing, looking] = [studio({ batches }).store, studio({ batches }).store];
  await Promise.all([drawing.hydrate(), looking.hydrate()]);
  await drawing.fill('sb_1', 0, { url: 'https://stored.test/0.png' });
  await vi.waitFor(() => expect(looking.batch('sb_1')?.images[0]).toHaveProperty('url'));
  await looking.fill('sb_1', 1, { url: 'https://stored.test/1.png' });
  expect(batches.items.get('sb_1')?.images.map(({ url }) => url)).toEqual([
    'https://stored.test/0.png',
    'https://stored.test/1.png',
  ]);
});

test('pictures that one window draws can not be deleted in another', async () => {
  const batches = memory<PortraitBatch>();
  const [drawing, looking] = [studio({ batches }), studio({ batches })];
  await looking.store.hydrate();
  const finish: (() => void)[] = [];
  drawing.draw.mockImplementation(async () => {
    await new Promise<void>(resolve => finish.push(resolve));
    return 'https://gateway.test/0.png';
  });
  const started = startPortraitBatch(request({ params: { ...request().params, count: 1 } }), drawing.deps);
  const id = started.ok ? started.batchId : '';
  await vi.waitFor(() => expect([finish.length, looking.store.batches().length]).toEqual([1, 1]));
  await looking.store.removeBatch(id);
  finish[0]?.();
  await vi.waitFor(() => expect(drawing.store.isRunning(id)).toBe(false));
  expect(batches.items.get(id)?.images).toEqual([{ url: 'https://stored.test/0.png' }]);
  await vi.waitFor(() => expect(looking.store.batch(id)?.images[0]).toHaveProperty('url'));
  await looking.store.removeBatch(id);
  expect(batches.items.size).toBe(0);
});

test('one new look at a time for a digital human; a running batch can not be deleted', async () => {
  const { store, deps, draw } = studio();
  draw.mockReturnValue(new Promise(() => {}));
  const restyle = request({ kind: 'restyle', sourceAvatarId: 'av_1', restyleKinds: ['outfit'] });
  const first = startPortraitBatch(restyle, deps);
  if (!first.ok) throw new Error(first.message);
  expect(startPortraitBatch(restyle, deps)).toEqual({ ok: false, message: restyleBusy });
  expect(startPortraitBatch(request({ refUrl: 'asset://a.png' }), deps).ok).toBe(false);
  await store.removeBatch(first.batchId);
  expect(store.batches()).toHaveLength(1);
});

test('kept portraits: names are unique and short, and the oldest batches without pictures give way', async () => {
  const { store, images, batches } = studio();
  await store.hydrate();
  const save = (name: string, url = 'https://stored.test/a.png') => store.saveImage({ name, url });
  const saved = await save(' 小雅 ');
  expect(saved?.name).toBe('小雅');
  expect([
    await save('小雅'),
    await save(' '),
    await save('长'.repeat(21)),
    await save('甲', 'asset://a'),
  ]).toEqual(Array(4).fill(undefined));
  const other = await save('小北');
  expect(await store.renameImage(other?.id ?? '', '小雅')).toBe(false);
  // Both at once: what is deleted stays away.
  await Promise.all([store.renameImage(other?.id ?? '', '小南'), store.removeImage(other?.id ?? '')]);
  expect([...images.items.values()].map(({ name }) => name)).toEqual(['小雅']);

  const fields = { ...request(), prompt: '', images: [{ error: '失败' }] };
  const paid = store.begin({ ...fields, images: [{ url: 'https://stored.test/a.png' }] });
  const ids = Array.from({ length: 201 }, () => store.begin(fields).id);
  for (const id of [paid.id, ...ids]) await store.settle(id);
  expect(store.batch(paid.id)).toBeDefined();
  expect(batches.items.size).toBeLessThan(202);
});

test('the prompt says who stays, what changes and whom it shows', () => {
  const refUrl = 'https://stored.test/a.png';
  const params = { age: '青年', gender: 'female', region: '中国' } as const;
  expect(composePortraitPrompt({ description: ' 在海边 ', params, refUrl })).toBe(
    '保持参考图中人物的身份、五官与肤色一致，不得换成另一个人。\n人物：青年、女性、中国面孔。\n在海边',
  );
  const looks = { description: '', params: { age: '不限' }, refUrl };
  expect(composePortraitPrompt({ ...looks, restyleKinds: ['background', 'outfit'] })).toBe(
    '保持参考图中人物的身份、五官、发型与肤色一致，不得换成另一个人。不得局部放大或重新取景。\n只修改：服装、背景。动作保持不变。',
  );
  expect(composePortraitPrompt({ ...looks, restyleKinds: ['pose'] })).not.toContain('重新取景');
});

test('words: phrases once, tags behind them, and no option at random that suits few', () => {
  expect(addPhraseOnce('看向镜头， 皮肤自然', '皮肤自然')).toBe('看向镜头， 皮肤自然');
  expect(addPhraseOnce('看向镜头。', '皮肤自然')).toBe('看向镜头，皮肤自然');
  expect(composeDescription('国风', '', [])).toBe('');
  expect(composeDescription('国风', '讲书人', ['书房'])).toBe('国风风格，讲书人，书房');
  const groups = vocabularyTabs.flatMap(tab => tab.groups);
  expect(new Set(groups.map(({ name }) => name)).size).toBe(groups.length);
  const outfits = restyleGroups(['outfit']);
  expect(outfits.map(({ name }) => name)).toEqual(['服装', '颜色', '配饰']);
  for (let at = 0; at < 1; at += 0.05) {
    expect(Object.values(pickRandomTags({}, outfits, () => at))).not.toContain('旗袍');
  }
});

test.each([
  ['好的：{"name":"《阿水》","motion":"点头"}。', true, { name: '阿水', motion: '点头' }],
  ['{"name":"阿水","motion":"点头"}', false, { name: '阿水' }],
  [`{"name":"${'水'.repeat(25)}"}`, true, { name: '水'.repeat(20) }],
  ['阿水', true, undefined],
  ['{name:阿水}', true, { name: '阿水' }],
])('a name is found in %s', (answer, wantMotion, suggestion) => {
  expect(readSuggestion(answer, wantMotion)).toEqual(suggestion);
});

test('a polished motion is one line', () => {
  expect(cleanModelAnswer('motion', '点头\n  微笑\n抬手')).toBe('点头 微笑 抬手');
});

test('a preset that names its source starts with a free name', () => {
  const preset = { imageUrl: 'https://stored.test/a.png', name: '小雅', voiceId: 'v' };
  const named = [{ id: 'av_1', name: '小雅' }];
  const form = avatarFormOf(preset, named);
  expect(avatarFormProblem(form, named)).toBe('');
  expect(avatarFormProblem({ ...form, name: '小雅' }, named)).toBe(nameTakenMessage);
  expect(clipRequestOf({ ...form, motion: '点头' }, preset)).toMatchObject({
    coverUrl: preset.imageUrl,
    input: { originKind: 'image', driver: 'infinitetalk' },
  });
});
