/*
 * Runs the library manager against the browser's own database, from saving and listing to carrying
 * a backup over to another computer. Before each test the database is removed and opened anew, and
 * the shared `markDirty` mock is emptied. Most tests put their items in through `writeRaw`, which
 * records nothing for the sync, so the marks they look at come from the calls under test alone.
 * Where a medium has to be stored or looked up on disk, `enterDesktop` supplies the desktop's
 * answers.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { beforeEach, expect, test, vi } from 'vitest';
import { databases, removeDatabase } from '@/common/databases';
import { type SettingsKey, settingsKeys } from '@/common/settings';
import { onWindowEvent } from '@/common/windowEvents';
import { createDatabaseManager } from '../database/databaseManager';
import { createLibraryFolderRegistry } from './folders/folderRegistry';
import { createLibraryManager, type LibraryManager } from './libraryManager';
import type { LibraryItem } from './records';

const markDirty = vi.fn();
let database: ReturnType<typeof createDatabaseManager>;
let library: LibraryManager;

beforeEach(async () => {
  // Before the first test there is no manager yet. Later the old connection has to close first,
  // since an open one holds up the removal of its database.
  await database?.closeDB();
  await removeDatabase(databases.studio.name);
  database = createDatabaseManager();
  library = createLibraryManager({ ...database, sync: { markDirty } });
  markDirty.mockClear();
});

/**
 * The initials fit the name, as `assetPinyinPrefix('小猫')` gives `xm`. A listing therefore has
 * nothing to repair unless a test blanks them.
 */
const item = (id: string, fields: Partial<LibraryItem> = {}): LibraryItem => ({
  id,
  url: `asset:///${id}.png`,
  category: '场景',
  type: 'image',
  name: '小猫',
  pinyinPrefix: 'xm',
  prompt: '',
  timestamp: 1,
  ...fields,
});

test('a saved medium becomes an asset, is listed, recorded for the sync and announced', async () => {
  enterDesktop({
    saveAssetCache: async ({ hash, extension }) => ({ success: true, path: `/cache/${hash}.${extension}` }),
  });
  const announced = vi.fn();
  const stop = onWindowEvent('orvex_library_changed', announced);
  const id = await library.saveToLibrary('data:image/png;base64,AQID', '人物', 'image', '', '猫');
  stop();
  expect(await library.getLibraryAssets('人物')).toEqual([
    expect.objectContaining({
      id,
      name: '未命名资产',
      prompt: '猫',
      url: expect.stringMatching(/^asset:.*png$/),
    }),
  ]);
  expect(await library.getLibraryAssets('场景')).toEqual([]);
  expect(markDirty.mock.calls).toEqual([['library', id, 'put']]);
  expect(announced).toHaveBeenCalledTimes(1);
  // The address is refused before a record is written, so the count stays at one.
  await expect(library.saveToLibrary('ftp://a', '人物', 'image')).rejects.toThrow('不支持的媒体地址');
  expect(await library.listRaw()).toHaveLength(1);
});

test('texts saved at the same moment stay two', async () => {
  // Ids of texts are made from the millisecond. The empty names get the default title, so the
  // prompts tell the two apart.
  const ids = await Promise.all(['一', '二'].map(text => library.saveTextToLibrary(text, '', '提示词')));
  expect(new Set(ids).size).toBe(2);
  expect((await library.getLibraryAssets()).map(({ prompt }) => prompt).sort()).toEqual(['一', '二']);
});

test('a list leaves out what can not be shown, newest first', async () => {
  await library.writeRaw(item('old'));
  await library.writeRaw(item('new', { timestamp: 2, isSoraCharacter: true }));
  // `asset:x` lacks the two slashes of an asset address. A text stays in the list with its address
  // blanked, while the image below with the same address drops out.
  await library.writeRaw(item('text', { type: 'text', url: 'asset:x', timestamp: 3 }));
  await library.writeRaw(item('broken', { url: 'asset:x' }));
  expect((await library.getAssets()).map(({ id, url }) => [id, url])).toEqual([
    ['text', ''],
    ['new', 'asset:///new.png'],
    ['old', 'asset:///old.png'],
  ]);
  expect((await library.getNonSoraLibraryAssets()).map(({ id }) => id)).toEqual(['text', 'old']);
});

test('missing initials are added once, and never bring a deleted item back', async () => {
  await library.writeRaw(item('a', { pinyinPrefix: '' }));
  await library.writeRaw(item('b', { pinyinPrefix: '' }));
  // Neither call is awaited yet, so the deletion can land between the list's first read and its
  // repair. The repair must then not write `b` back.
  const listing = library.getLibraryAssets();
  const deletion = library.deleteFromLibrary('b');
  expect((await listing)[0]?.pinyinPrefix).toBe('xm');
  await deletion;
  expect((await library.listRaw()).map(({ id, pinyinPrefix }) => [id, pinyinPrefix])).toEqual([['a', 'xm']]);
  // Only the deletion is marked: initials that a listing fills in are no change by the user.
  expect(markDirty.mock.calls).toEqual([['library', 'b', 'delete']]);
});

test('items are changed and deleted together; one that is gone says so', async () => {
  const ids = Array.from({ length: 12 }, (_, index) => `i${index}`);
  for (const id of ids) await library.writeRaw(item(id));
  await library.batchUpdateAssets(ids, { category: '道具' });
  expect(await library.getLibraryAssets('道具')).toHaveLength(12);
  await library.batchDeleteFromLibrary(ids.slice(1));
  expect(await library.getRaw('i0')).toMatchObject({ category: '道具' });
  expect(await library.listRaw()).toHaveLength(1);
  // Even an empty patch is refused, because the item is looked up before anything is written.
  await expect(library.updateAsset('i1', {})).rejects.toThrow('Asset not found');
});

test('an exported library comes back whole; what is incomplete is named', async () => {
  await library.writeRaw(item('a'));
  const exported = await library.exportAssets();
  await library.deleteFromLibrary('a');
  expect(await library.importAssets(exported)).toEqual({ success: 1, failed: 0, errors: [] });
  expect(await library.getRaw('a')).toEqual(item('a'));

  // The first element is complete, but its id isn't accepted as a record id, so it is stored under
  // a new one. The second has no address. The third lacks a category, and having no name either,
  // it is reported as `未知`.
  const mixed = [
    { id: '../x', type: 'text', category: 'c', name: 't', prompt: 'p' },
    { id: 'b', type: 'image', category: 'c', name: '猫' },
    { id: 'c', type: 'text' },
  ];
  expect(await library.importAssets(JSON.stringify(mixed))).toEqual({
    success: 1,
    failed: 2,
    errors: ['跳过 "猫": 缺少媒体文件', '"未知": Missing required fields'],
  });
  expect((await library.listRaw()).map(({ id }) => id)).not.toContain('../x');
  await expect(library.importAssets('{}')).rejects.toThrow('导入失败: Invalid format: expected array');
  // `{}` above parses but is no list, whereas this text doesn't parse at all and the parser's
  // error is passed on.
  await expect(library.importAssets('[')).rejects.toThrow(/^导入失败：/);
});

test('an import on another computer tells which media are missing there', async () => {
  // `true` is a file that is there, `false` one that isn't, and `null` no answer. The report
  // counts the last two alike, which makes two missing.
  const found = { 'asset:///a.png': true, 'asset:///b.png': false, [`asset://${'c'.repeat(64)}.png`]: null };
  const desktop = enterDesktop({
    checkAssetFiles: async urls => urls.map(url => found[url] ?? null),
    checkFileExists: async url => found[url] ?? false,
  });
  const items = Object.keys(found).map((url, index) => item(`i${index}`, { url }));
  expect(await library.importAssets(JSON.stringify(items))).toMatchObject({ success: 3, missing: 2 });
  // An address that leads nowhere replaces none.
  expect(await library.importAssets(JSON.stringify(items))).toMatchObject({ success: 0, kept: 3 });
  desktop.leave();
});

test('a backup brings the user’s own folders and categories along, and moves nothing that is here', async () => {
  // Both computers share one database and differ only in the settings keys that hold their
  // folders. The recipe keys are borrowed to give the second one a place of its own.
  const computer = (foldersKey: SettingsKey, categoriesKey: SettingsKey) => {
    const folders = createLibraryFolderRegistry({
      foldersKey,
      categoriesKey,
      markDirty,
    });
    return { folders, library: createLibraryManager({ ...database, folders, sync: { markDirty } }) };
  };
  const [old, fresh] = [
    computer(settingsKeys.assetFolders, settingsKeys.assetCategories),
    computer(settingsKeys.recipeFolders, settingsKeys.recipeCategories),
  ];
  const { id: client } = old.folders.createCustomCategory('客户');
  const { id: spring = '' } = old.folders.createFolder('春季', client) ?? {};
  // No item lies in this folder, so it can reach the other computer only through the definitions
  // in the backup.
  old.folders.createFolder('空', '人物', spring);
  for (const id of ['a', 'b', 'c']) await database.getDB().then(db => db.put('library', item(id)));
  old.folders.assignAssetToFolder('a', spring);
  old.folders.moveAssetsToCustomCategory(['b'], client);
  const backup = await old.library.exportAssets();

  const everything = ({ folders }: typeof old) => [
    folders.listDefRecords(),
    folders.folderAssignment,
    folders.customCatAssignment,
  ];
  // Creating the folders above may have marked the same ids. Emptied here, the mock shows what the
  // import itself marks.
  markDirty.mockClear();
  // Items that are still there would be kept, and the import gives folders only to items that it
  // adds.
  await database.getDB().then(db => db.clear('library'));
  await fresh.library.importAssets(backup);
  expect(everything(fresh)).toEqual(everything(old));
  expect(markDirty).toHaveBeenCalledWith('libraryFolders', spring, 'put');
  // After a rename and a move, the second import finds each folder and item known by its id, so
  // neither the old name nor the old places return.
  fresh.folders.renameFolder(spring, '夏季');
  fresh.folders.assignAssetToFolder('c', spring);
  const before = everything(fresh);
  await fresh.library.importAssets(backup);
  expect(everything(fresh)).toEqual(before);
});
