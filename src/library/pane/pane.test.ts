import { expect, test } from 'vitest';
import { containsQuery } from '@/common/texts';
import type { LibraryFolderRegistry } from '@/storage/library/folders/folderRegistry';
import { readRegistry } from '../folders/registry';
import { deletionQuestion } from './batchActions';
import { type Filter, filterItems } from './listing';
import { nothingSelected, toggleSelect, toggleSelectAll, toggleSelectFolder } from './selection';

const folder = (id: string, parentId?: string) => ({
  id,
  name: id,
  categoryId: '人物',
  createdAt: 0,
  parentId,
});
const folders = [folder('top'), folder('child', 'top'), folder('grandchild', 'child'), folder('other')];

const registry = readRegistry({
  listFolders: () => folders,
  listCustomCategories: () => [{ id: 'mine', name: '短片', createdAt: 0 }],
  folderAssignment: { filed: 'top', deep: 'child', lostFolder: 'deleted' },
  customCatAssignment: { custom: 'mine', filed: 'mine', lostCategory: 'deleted' },
} as unknown as LibraryFolderRegistry);

const items = ['plain', 'filed', 'deep', 'custom', 'lostFolder', 'lostCategory'].map(id => ({
  id,
  name: id,
  timestamp: 0,
  category: '人物',
}));

test.each<[Partial<Filter>, string[]]>([
  [{ query: '  ' }, ['plain', 'custom', 'lostFolder', 'lostCategory']],
  [{ category: '人物' }, ['plain', 'lostFolder', 'lostCategory']],
  [{ category: 'mine' }, ['custom']],
  [{ category: '场景', folderId: 'top' }, ['filed']],
  [{ query: 'lost', types: ['video'] }, ['lostFolder']],
])('%j lists %j', (filter, ids) => {
  const listed = filterItems(items, { category: '全部', query: '', types: [], ...filter }, registry, {
    typeOf: ({ id }) => (id === 'lostFolder' ? 'video' : 'image'),
    matchesSearch: ({ name }, query) => name.includes(query),
  });
  expect(listed.map(({ id }) => id)).toEqual(ids);
});

test('a name is found as it is typed, also when a file spells its letters in pieces', () => {
  expect(containsQuery([null, 'Cafe\u0301 カ\u3099.png'], ' café ガ')).toBe(true);
  // Nodes' names have lost their blanks.
  expect(containsQuery(['双肩包方形'], '双肩包 方形')).toBe(true);
});

test('a batch holds fifty, and folders count only against further folders', () => {
  const listed = Array.from({ length: 120 }, (_, index) => ({ id: `item-${index}` }));
  const { selection: full, complaint } = toggleSelectAll(nothingSelected, listed);
  expect([full.itemIds.at(-1), complaint]).toEqual(['item-49', '单次最多选择 50 项，已选中前 50 项']);
  expect(toggleSelectAll(full, listed)).toEqual({ selection: nothingSelected });
  const refusal = { selection: full, complaint: '批量操作单次最多选择 50 项' };
  expect([toggleSelect(full, 'item-50'), toggleSelectFolder(full, 'top')]).toEqual([refusal, refusal]);
  const mixed = toggleSelectFolder(toggleSelect(full, 'item-0').selection, 'top').selection;
  expect(toggleSelect(mixed, 'item-50').selection.itemIds).toHaveLength(50);
});

test('the question before a deletion counts each subfolder once', () => {
  expect(deletionQuestion({ itemIds: ['a', 'b', 'c'], folderIds: ['top', 'child'] }, folders, '资产')).toBe(
    '确定删除选中的 3 个资产 与 2 个文件夹（含 1 个子文件夹）（夹内资产将归回未分类，不删除）？',
  );
});
