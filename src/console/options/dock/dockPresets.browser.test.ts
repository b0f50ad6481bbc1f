/*
 * Checks how rows from the back end change the shipped presets, and when the store fetches or
 * relies on its cache. The merge tests send raw rows through the sanitizer first, so faulty rows
 * are covered too. The store tests run against a clock, cache and back end made by `openStore`, so
 * the minute of waiting takes no real time.
 */
import { expect, test, vi } from 'vitest';
import { isDisabledDockSelection, mergeDockPresets, sanitizeDockPresetRows } from './dockPresets';
import { createDockPresetsStore } from './dockPresetsStore';

/**
 * The first entry stands for no choice. Merging keeps it in front, which is why each expected
 * order begins with it.
 */
const shipped = ['', 'a', 'b', 'c'].map(id => ({
  id,
  name: `名${id}`,
  description: '述',
  prompt: `词${id}`,
}));
const row = (preset_id: string, more = {}) => ({ module: 'style', preset_id, is_builtin: 1, ...more });
/**
 * Has the name and prompt that an added preset needs; a case that leaves one out expects the row
 * to be ignored.
 */
const extra = (id: string, more = {}) => row(id, { is_builtin: 0, name: '新', prompt: '新词', ...more });
const merge = (...rows: unknown[]) => mergeDockPresets(shipped, sanitizeDockPresetRows(rows));

test.each([
  ['added ones follow the shipped', [extra('x'), extra('y')], 'abcxy'],
  ['of equal places the shipped one comes first', [extra('x', { sort: '2' })], 'abxc'],
  ['a shipped one moves', [row('a', { sort: 9 })], 'bca'],
  ['withdrawn ones go', [row('b', { enabled: 0 }), extra('x', { enabled: false })], 'ac'],
  ['no id comes twice', [extra('a'), extra('x'), extra('x')], 'bcax'],
  ['faulty rows add nothing', [null, 3, extra(''), extra('none'), extra('x', { module: 'camera' })], 'abc'],
  ['nor do incomplete ones', [extra('x', { prompt: '' }), row('y', { name: '新', prompt: '词' })], 'abc'],
])('%s', (_, rows, order) => {
  // Spreading a string gives its letters, so 'bca' stands for the ids b, c and a.
  expect(merge(...rows).options.map(({ id }) => id)).toEqual(['', ...order]);
});

test('a row changes only what it gives, and a withdrawn preset is told from an unknown one', () => {
  const set = merge(row('a', { prompt: '改' }), row('b', { enabled: 0 }));
  expect(set.options[1]).toEqual({ id: 'a', name: '名a', description: '述', prompt: '改' });
  expect(set.prompts.a).toBe('改');
  // Every plain object inherits `constructor`, so this id shows that only a table's own keys
  // count.
  expect(['', 'a', 'b', 'z', 'constructor'].filter(id => isDisabledDockSelection(set, id))).toEqual(['b']);
});

function openStore(oversea = false) {
  const world = { time: 0, cache: [extra('cached')] as unknown };
  // The first call fails and later ones succeed, so the second attempt is the one that brings
  // `fresh`.
  const fetchRows = vi
    .fn()
    .mockRejectedValueOnce(new Error('离线'))
    .mockResolvedValue([extra('fresh')]);
  const storage = { read: () => world.cache, write: (cache: unknown) => Object.assign(world, { cache }) };
  const store = createDockPresetsStore({ fetchRows, storage, oversea, now: () => world.time });
  return { world, fetchRows, store, lastStyle: () => store.getSnapshot().style.options.at(-1)?.id };
}

test('the cache serves while the back end fails, which is asked again after a minute and then no more', async () => {
  const { world, fetchRows, store, lastStyle } = openStore();
  // The two calls overlap and must share one fetch, hence the count of 1 below.
  await Promise.all([store.ensureLoaded(), store.ensureLoaded()]);
  world.time = 59_999;
  await store.ensureLoaded();
  expect([lastStyle(), fetchRows.mock.calls.length]).toEqual(['cached', 1]);

  // The failure was at 0. At 59,999 the wait still held; at exactly 60,000 it is over.
  world.time = 60_000;
  await store.ensureLoaded();
  // Far beyond the wait, yet the count stays at 2, because a fetch that succeeded isn't repeated.
  world.time = 600_000;
  await store.ensureLoaded();
  expect([lastStyle(), fetchRows.mock.calls.length]).toEqual(['fresh', 2]);
  expect(world.cache).toMatchObject([{ preset_id: 'fresh' }]);
});

test('the overseas edition neither asks nor reads the cache', async () => {
  const { fetchRows, store, lastStyle } = openStore(true);
  await store.ensureLoaded();
  // The last shipped style is expected, although the cache holds a row that would follow it.
  expect([lastStyle(), fetchRows.mock.calls.length]).toEqual(['Q版卡通', 0]);
});
