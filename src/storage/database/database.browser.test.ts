/*
 * Runs the opening, reading, rescue and deletion of the page's database against the browser's real
 * IndexedDB. Failures come from spies on the browser's prototypes, from an opener that rejects, or
 * from databases of other versions. A rescue copies what can be read, deletes the database, and
 * leaves the copy for the next opening to take back. Database and settings outlive a manager, so
 * both are emptied before a test, and a second manager can play another tab or a later start.
 */
import { type IDBPDatabase, openDB } from 'idb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { databases, removeDatabase } from '@/common/databases';
import { settingsKeys } from '@/common/settings';
import type { LibraryItem } from '../library/records';
import { createCacheManager } from './cacheManager';
import { openStudioDatabase } from './connection';
import { createDatabaseManager, type DatabaseManager } from './databaseManager';
import { inspectStore } from './inspectStore';
import { readAllRecords } from './readRecords';
import { replaceDamagedDatabase } from './rescue';
import { databaseVersion } from './schema';

let manager: DatabaseManager;

beforeEach(async () => {
  localStorage.clear();
  await removeDatabase(databases.studio.name);
  manager = createDatabaseManager();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await manager.closeDB();
});

/**
 * Bears one of the two names that isDamage accepts; with another the manager would neither retry
 * nor enter fallback mode.
 */
const damage = () => new DOMException('Internal error.', 'UnknownError');

const item = (id: string): LibraryItem => ({
  id,
  url: '',
  category: 'c',
  type: 'text',
  name: id,
  pinyinPrefix: '',
  prompt: id,
  timestamp: 1,
});

/** Lets these records of the page's database fail to be read, by themselves and with all others. */
function loseRecords(...lost: string[]) {
  const { getAll, get } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, 'getAll').mockImplementation(function (this: IDBObjectStore, ...args) {
    // Reading all at once fails whichever records are lost, which sends readAllRecords to single
    // reads. The check of the database's name keeps the rescue copy readable.
    if (this.name === 'library' && this.transaction.db.name === databases.studio.name) throw damage();
    return getAll.apply(this, args);
  });
  vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(function (this: IDBObjectStore, key) {
    if (lost.includes(key as string) && this.transaction.db.name === databases.studio.name) throw damage();
    return get.call(this, key);
  });
}

test('a database of an earlier version gains what it lacks and keeps its rows', async () => {
  const earlier = await openDB(databases.studio.name, 6, {
    upgrade: database => void database.createObjectStore('asset_metadata', { keyPath: 'id' }),
  });
  await earlier.add('asset_metadata', { id: 'a', hash: 'h', filePath: '/a.png' });
  earlier.close();

  const database = await manager.getDB();
  expect([...database.objectStoreNames]).toEqual([
    'asset_metadata',
    'library',
    'media',
    'projects',
    'voice_roles',
  ]);
  expect(await database.getFromIndex('asset_metadata', 'by-hash', 'h')).toMatchObject({ id: 'a' });
  expect(await inspectStore(databases.studio.name, 'asset_metadata')).toHaveLength(1);
});

test('a database of a newer version is left alone, and the user is told', async () => {
  (await openDB(databases.studio.name, 8)).close();
  // Both calls are made before either settles, so the second gets the first one's promise. Version
  // 8 against 7 is a VersionError, not damage, so fallback mode stays off.
  for (const attempt of [manager.getDB(), manager.getDB()]) {
    await expect(attempt).rejects.toMatchObject({
      code: 'DB_VERSION_TOO_OLD',
      message: expect.stringContaining('OrvexaDB'),
    });
  }
  expect(manager.isFallbackMode()).toBe(false);
});

test('a tab that another one has outdated asks for a reload, not for the deletion of everything', async () => {
  await manager.getDB();
  // Raising the version makes the manager's connection close and be forgotten. The next getDB asks
  // for 7, finds 8, and asks for a reload because this manager has opened the database before.
  (await openDB(databases.studio.name, 8)).close();
  await expect(manager.getDB()).rejects.toThrow('请刷新这个页面');
});

test('only a database that fails twice is given up, for later starts too', async () => {
  const open = vi.fn(openStudioDatabase).mockRejectedValueOnce(damage());
  const lucky = createDatabaseManager(open);
  await lucky.getDB();
  expect(lucky.isFallbackMode()).toBe(false);
  await lucky.closeDB();

  // The first try uses up one rejection and the retry the other. Without the closeDB above, getDB
  // would hand out the old connection and meet neither.
  open.mockRejectedValueOnce(damage()).mockRejectedValueOnce(damage());
  await expect(lucky.getDB()).rejects.toThrow('Database corrupted, using localStorage fallback');
  expect(createDatabaseManager().checkFallbackMode()).toBe(true);
  await expect(lucky.getDB()).resolves.toBeDefined();
  await lucky.closeDB();
});

test('a full settings store refuses writes with a text, and reads go on', () => {
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  expect(() => manager.lsSet(settingsKeys.theme, 'b')).toThrow('localStorage 空间不足或不可用');
  expect(manager.lsGet(settingsKeys.theme)).toBeNull();
});

test('deleting the database really deletes it, though another manager has it open', async () => {
  const other = createDatabaseManager();
  await (await other.getDB()).put('library', item('a'));
  const cache = createCacheManager({ database: manager, assets: { getAllAssets: async () => [] } });
  await cache.clearDatabase();
  // Must come before the other manager's next getDB, which creates the database anew. That manager
  // gave way to the deletion and forgot its connection.
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain(databases.studio.name);
  expect(await (await other.getDB()).getAll('library')).toEqual([]);
  await other.closeDB();
});

test('inspecting a database that does not exist creates none', async () => {
  // Opening an unknown name without a version starts an upgrade from nothing; aborting it makes
  // the opening fail and leaves no database.
  await expect(inspectStore('nothing here', 'a')).rejects.toThrow();
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain('nothing here');
});

test('a record that the browser has lost hides no other', async () => {
  const database = await manager.getDB();
  for (const id of ['a', 'lost', 'c']) await database.put('library', item(id));
  loseRecords('lost');
  expect((await readAllRecords(database, 'library')).map(({ id }) => id)).toEqual(['a', 'c']);
  // With no record left the error is passed on, since an empty list would look like an empty
  // library.
  loseRecords('a', 'lost', 'c');
  await expect(readAllRecords(database, 'library')).rejects.toThrow('Internal error.');
});

test('one failed read replaces nothing; a damaged database is replaced with all that can be read', async () => {
  const reloadPage = vi.fn();
  const cache = createCacheManager({
    database: manager,
    assets: { getAllAssets: async () => [] },
    reloadPage,
  });
  const database = await manager.getDB();
  await database.put('library', item('a'));
  const project = { nodes: [], connections: [], projectName: 'P', version: '', timestamp: 1 };
  for (const id of ['p', 'q', 'r']) await database.put('projects', project, id);

  expect(await cache.switchToLocalStorage()).toBe(false);
  expect(localStorage.getItem(settingsKeys.fallbackMode)).toBeNull();

  // "a" is the only library record, so the library counts as unreadable; with one more that could
  // be read, the switch would return false again. "q" leaves a gap between two projects that can
  // be saved.
  loseRecords('a', 'q');
  // Only setTimeout is faked, so the delayed reload can be triggered by hand.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const switching = cache.switchToLocalStorage();
  // Other tabs open the database in the meantime.
  let isDone = false;
  void switching.finally(() => {
    isDone = true;
  });
  // Openings can thus fall between saving and deletion. The rescue's lock keeps them from taking
  // back a copy that is only half filled.
  while (!isDone) {
    const tab = createDatabaseManager();
    await tab.getDB();
    await tab.closeDB();
  }
  expect(await switching).toBe(true);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  expect(reloadPage).toHaveBeenCalledTimes(1);
  vi.restoreAllMocks();

  const afterReload = createDatabaseManager();
  expect(afterReload.checkFallbackMode()).toBe(true);
  const replaced = await afterReload.getDB();
  expect(await replaced.getAllKeys('library')).toEqual([]);
  expect(await replaced.getAllKeys('projects')).toEqual(['p', 'r']);
  // Other tests may have left databases of their own in this browser.
  const names = (await indexedDB.databases()).map(({ name = '' }) => name);
  expect(names.filter(name => name.startsWith(databases.studio.name))).toEqual([databases.studio.name]);
  await afterReload.closeDB();
});

test('a database that can’t be opened once is replaced with all that it holds', async () => {
  await (await manager.getDB()).put('library', item('a'));
  await manager.closeDB();
  const { open } = IDBFactory.prototype;
  // Asking for version 1 of a database at 7 fails with a VersionError. The retry half a second
  // later gets the real opening, so "a" is saved before the deletion.
  vi.spyOn(IDBFactory.prototype, 'open').mockImplementationOnce(name => open.call(indexedDB, name, 1));
  await replaceDamagedDatabase();
  vi.restoreAllMocks();
  expect(await (await manager.getDB()).getAllKeys('library')).toEqual(['a']);
});

test('a database of a later version is replaced with all that this one knows of it', async () => {
  await (await manager.getDB()).put('library', item('a'));
  await manager.closeDB();
  const upgrade = (database: IDBPDatabase) => void database.createObjectStore('later').put(1, 1);
  // Version 9 can be opened because the rescue names no version. The store "later" is skipped, as
  // the rescue copy has no such store.
  (await openDB(databases.studio.name, databaseVersion + 2, { upgrade })).close();
  await replaceDamagedDatabase();
  expect(await (await manager.getDB()).getAllKeys('library')).toEqual(['a']);
});

test('what waits to be taken back outlives another damage, and gives way to what is newer', async () => {
  const rescue = await openStudioDatabase(undefined, databases.rescued.name);
  for (const id of ['a', 'b']) await rescue.put('library', item(id));
  rescue.close();
  // Opened without the manager, whose getDB would at once take the waiting records back and delete
  // their copy.
  const damaged = await openStudioDatabase();
  await damaged.put('library', { ...item('a'), name: 'newer' });
  await damaged.put('library', item('c'));
  damaged.close();
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...args) {
    // Fails the rescue at "c", after "a" has been copied. The damaged database and the earlier
    // copy both stay, so the second attempt can complete the set: "a" in its newer form, "b" from
    // the earlier copy, and "c".
    if ((args[0] as LibraryItem).id === 'c') throw new DOMException('', 'QuotaExceededError');
    return put.apply(this, args);
  });
  await expect(replaceDamagedDatabase()).rejects.toThrow();
  vi.restoreAllMocks();
  await replaceDamagedDatabase();
  const names = (await (await manager.getDB()).getAll('library')).map(({ name }) => name);
  expect(names).toEqual(['newer', 'b', 'c']);
});
