import { expect, test, vi } from 'vitest';
import { createPersistentCollection } from './persistentCollection';

const item = (id: string, createdAt: number) => ({ id, createdAt });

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
  collection.subscribe(() => JSON.parse('{'));
  collection.subscribe(heard);
  await Promise.all([collection.hydrate(), collection.put(item('a', 9)), collection.remove('b')]);
  expect(heard).toHaveBeenLastCalledWith([item('a', 9), item('c', 3)]);
});

test.each([
  { rollsBack: true, left: [item('c', 3), item('b', 2), item('a', 1)] },
  { rollsBack: false, left: [item('a', 8), item('c', 3)] },
])('after failed writes, with rollsBack $rollsBack', async ({ rollsBack, left }) => {
  const { collection, persistence } = setUp(rollsBack);
  await collection.hydrate();
  persistence.put.mockRejectedValue(new Error('full'));
  persistence.remove.mockRejectedValue(new Error('full'));
  const writes = [collection.put(item('a', 7)), collection.put(item('a', 8)), collection.remove('b')];
  await Promise.all(writes.map(write => expect(write).rejects.toThrow('保存失败')));
  expect(collection.list()).toEqual(left);
});

test('a failed load is tried again', async () => {
  const { collection, persistence } = setUp();
  persistence.loadAll.mockRejectedValueOnce(new Error('damaged'));
  await collection.hydrate();
  expect([collection.ready, collection.available]).toEqual([true, false]);
  await collection.hydrate();
  expect([collection.available, collection.list().length]).toEqual([true, 3]);
});
