/*
 * Runs the removal of cuts against the browser's real IndexedDB and private file system, first
 * where the editor has no database yet, then with two projects of which one must stay untouched.
 */
import { deleteDB, openDB } from 'idb';
import { expect, test } from 'vitest';
import { damagedCutKey, EDITOR_DB_NAMES, mediaDatabaseName, mediaDirectoryName } from '@/common/editorStores';
import { deleteCutProject, estimateCutMediaBytes } from './cutProjectStore';

const databases = async () => (await indexedDB.databases()).map(({ name }) => name);

test("a cut goes with its media and leaves the others; the editor's database is never created", async () => {
  // Other files of tests may have used this profile.
  const root = await navigator.storage.getDirectory();
  // The estimate at the end counts every media directory, so leftovers would change its numbers.
  await deleteDB(EDITOR_DB_NAMES.projects);
  for await (const name of root.keys())
    if (name.startsWith(mediaDirectoryName(''))) await root.removeEntry(name, { recursive: true });

  await deleteCutProject('gone');
  expect(await databases()).not.toContain(EDITOR_DB_NAMES.projects);

  const projects = await openDB(EDITOR_DB_NAMES.projects, 1, {
    upgrade: created => created.createObjectStore('projects', { keyPath: 'id' }),
  });
  for (const id of ['gone', 'kept']) {
    await projects.put('projects', { id });
    // Opening is enough to create the database. It is closed at once, as an open connection would
    // hold up its deletion.
    (await openDB(mediaDatabaseName(id))).close();
    const directory = await root.getDirectoryHandle(mediaDirectoryName(id), { create: true });
    await new Blob([id])
      .stream()
      .pipeTo(await (await directory.getFileHandle('film', { create: true })).createWritable());
  }
  await projects.put('projects', { id: damagedCutKey('gone') });
  await deleteCutProject('gone');
  expect(await projects.getAllKeys('projects')).toEqual(['kept']);
  expect(await databases()).not.toContain(mediaDatabaseName('gone'));
  // The directory of 'kept' has one file with its own name as text, which makes four bytes.
  expect(await estimateCutMediaBytes()).toEqual({ bytes: 4, projectCount: 1 });
  projects.close();
});
