/*
 * An item whose medium is missing and one that was deleted are both restored from the same backup,
 * and a second import of it changes nothing. A `Map` stands in for the database.
 */
import { expect, test } from 'vitest';
import { createLibraryManager } from './libraryManager';
import type { LibraryItem } from './records';

test('a backup that is read back adds what is missing, and leaves alone what was changed since', async () => {
  const text = { id: 'text-1', type: 'text', category: '其他', url: '', name: '咒语', prompt: '雨夜' };
  const item = { ...text, pinyinPrefix: 'zy', timestamp: 1, sourceTemplateId: 'work-1' } as LibraryItem;
  // Its medium had been missing, and comes with the backup.
  const items = new Map<string, LibraryItem>([[item.id, { ...item, mediaState: 'upload-failed' }]]);
  const database = {
    get: async (_: string, id: string) => items.get(id),
    put: async (_: string, record: LibraryItem) => void items.set(record.id, record),
  };
  const library = createLibraryManager({ getDB: async () => database as never, sync: { markDirty() {} } });
  // The backup carries an older name and no `sourceTemplateId`, so the last check passes only if
  // stored fields win over those in the backup.
  const { sourceTemplateId: _, ...backedUp } = { ...item, name: '旧名' };
  const deleted = { ...backedUp, id: 'text-2' };
  const backup = JSON.stringify([backedUp, deleted]);
  expect(await library.importAssets(backup)).toMatchObject({ success: 2 });
  expect(await library.importAssets(backup)).toMatchObject({ success: 0, kept: 2 });
  expect(items.get(deleted.id)?.name).toBe('旧名');
  // `toEqual` passes over the `mediaState: undefined` that the import writes.
  expect(items.get(item.id)).toEqual(item);
});
