/*
 * Runs the registry against a stubbed settings store and records what it would mark for the sync.
 * Several registries on the same keys stand for several tabs or windows. The cases cover nesting
 * limits, removal, definitions from the cloud and writes that the store refuses.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { beforeEach, expect, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { createLibraryFolderRegistry } from './folderRegistry';
import { buildFolderTreeRows, folderPath } from './folderTree';

let marks: string[];
/**
 * Each call has its own cache but shares the stored settings and the list of marks.
 */
const openTab = () =>
  createLibraryFolderRegistry({
    foldersKey: settingsKeys.assetFolders,
    categoriesKey: settingsKeys.assetCategories,
    markDirty: (store, id, op) => marks.push(`${store} ${op} ${id}`),
  });

function withThreeLevels() {
  const store = openTab();
  const create = (name: string, parentId?: string) => store.createFolder(name, '人物', parentId)?.id ?? '';
  const top = create(' 甲 ');
  const middle = create('乙', top);
  const low = create('丙', middle);
  const other = create('丁');
  // Forgets the marks of the setup, so that a test sees only its own.
  marks = [];
  return { store, top, middle, low, other };
}

beforeEach(() => {
  stubSettingsStore();
  marks = [];
});

test('folders nest three deep and never into themselves', () => {
  const { store, top, middle, low, other } = withThreeLevels();
  expect(store.createFolder('深', '人物', low)).toBeNull();
  // The target lies inside the moved folder, so this would close a ring.
  store.moveFolder(top, low);
  // The moved branch is three levels high; below another root it would need four.
  store.moveFolder(top, other);
  expect(marks).toEqual([]);
  // A branch of two levels below a root makes three, which is just allowed.
  store.moveFolder(middle, other);
  const rows = buildFolderTreeRows(store.listFolders())[0]?.rows;
  expect(rows?.map(({ folder, depth }) => folder.name + depth)).toEqual(['甲0', '丁0', '乙1', '丙2']);
});

test('a subfolder that becomes a root stays in the category in which it was shown', () => {
  const { store, top, middle } = withThreeLevels();
  store.moveFolder(top, null, '场景');
  // The stored category of this folder is still the one it was created with; the move has to take
  // the category of its root instead.
  store.moveFolder(middle, null);
  expect(store.listFolders().find(({ id }) => id === middle)?.categoryId).toBe('场景');
});

test('removing frees the items, and tells the sync of each', () => {
  const { store, top, middle, low, other } = withThreeLevels();
  const { id: custom } = store.createCustomCategory('自定');
  store.moveFolder(other, null, custom);
  store.assignAssetToFolder('a', low);
  store.assignAssetToFolder('b', other);
  store.moveAssetsToCustomCategory(['c'], custom);
  marks = [];
  store.removeFolder(top);
  store.removeCustomCategory(custom);
  // Item b gets no mark, because its folder survives and only changes category. The folder's own
  // mark comes last, after the category and its freed item.
  expect(marks).toEqual([
    ...[top, middle, low].map(id => `libraryFolders delete ${id}`),
    'library put a',
    `libraryFolders delete ${custom}`,
    'library put c',
    `libraryFolders put ${other}`,
  ]);
  expect(openTab().listFolders()).toMatchObject([{ id: other, categoryId: '其他' }]);
  expect(openTab().folderAssignment).toEqual({ b: other });
});

test("one tab keeps another's folders", () => {
  const [first, second] = [openTab(), openTab()];
  // Makes the second tab cache the empty store, so that creating a folder from that cache would
  // overwrite the first tab's folder.
  second.hydrate();
  first.applyDefFromCloud('folder_1', { kind: 'folder', name: '一', createdAt: 1 });
  second.createFolder('二', '人物');
  expect(
    openTab()
      .listFolders()
      .map(({ name }) => name),
  ).toEqual(['一', '二']);
});

test('a folder whose category was deleted on another device shows under the default one', () => {
  const store = openTab();
  const { id } = store.createCustomCategory('自定');
  store.createFolder('甲', id);
  store.applyDefFromCloud(id, null);
  expect(store.listFolders()).toMatchObject([{ name: '甲', categoryId: '其他' }]);
});

test('rings and orphans from the cloud read as roots until the user moves them', () => {
  const store = openTab();
  // The folders a and b form a ring, c hangs below it, and d has lost its parent.
  const parents = { folder_a: 'folder_b', folder_b: 'folder_a', folder_c: 'folder_a', folder_d: 'gone' };
  for (const [id, parentId] of Object.entries(parents)) {
    store.applyDefFromCloud(id, { kind: 'folder', name: id, parentId, createdAt: 1 });
  }
  // Only the ring's members and the orphan read as roots. The folder c keeps its parent, since the
  // way up from a never meets c.
  expect(store.listFolders().map(({ parentId }) => parentId ?? '')).toEqual(['', '', 'folder_a', '']);
  expect(store.listDefRecords()).toMatchObject(
    Object.values(parents).map(parentId => ({ body: { parentId } })),
  );
  expect(marks).toEqual([]);
  // The stored parent of a is still b, so the move must also store a as a root, or the ring would
  // remain.
  store.moveFolder('folder_b', 'folder_a');
  expect(folderPath(store.listFolders(), 'folder_b')).toEqual(['folder_a', 'folder_b']);
});

test('a change that a full store refuses holds here, and takes nothing away that other windows store meanwhile', () => {
  const { store, top, middle, other } = withThreeLevels();
  store.assignAssetToFolder('a', top);
  const second = openTab();
  const full = vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  // This change and the next one stay in memory only, as the store throws on each write.
  store.renameFolder(middle, '我的');
  store.assignAssetToFolder('b', other);
  full.mockRestore();
  second.renameFolder(other, '他的');
  second.assignAssetToFolder('a', other);
  // The store accepts writes again: this one carries the two refused changes along, laid over what
  // the second window has stored meanwhile.
  store.assignAssetToFolder('c', top);
  for (const tab of [store, openTab()]) {
    expect(tab.listFolders().map(({ name }) => name)).toEqual(['甲', '我的', '丙', '他的']);
    expect(tab.folderAssignment).toEqual({ a: other, b: other, c: top });
  }
});
