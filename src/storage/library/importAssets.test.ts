import { expect, test } from 'vitest';
import { createLibraryManager } from './libraryManager';
import type { LibraryItem } from './records';

test('a backup that is read back leaves alone what it doesn’t hold of an item', async () => {
  const text = { id: 'text-1', type: 'text', category: '其他', url: '', name: '咒语', prompt: '雨夜' };
  const item = { ...text, pinyinPrefix: 'zy', timestamp: 1, sourceTemplateId: 'work-1' } as LibraryItem;
  // Its medium had been missing, and comes with the backup.
  const items = new Map<string, LibraryItem>([[item.id, { ...item, mediaState: 'upload-failed' }]]);
  const database = {
    get: async (_: string, id: string) => items.get(id),
    put: async (_: string, record: LibraryItem) => void items.set(record.id, record),
  };
  const library = createLibraryManager({ getDB: async () => database as never, sync: { markDirty() {} } });
  const { sourceTemplateId: _, ...backedUp } = { ...item, name: '旧名' };
  expect(await library.importAssets(JSON.stringify([backedUp]))).toMatchObject({ success: 1 });
  expect(items.get(item.id)).toEqual({ ...item, name: '旧名' });
});
