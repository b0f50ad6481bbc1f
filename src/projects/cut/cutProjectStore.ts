/*
 * Removes, lists and measures what the video editor keeps in this browser for the projects' cuts:
 * a record in a shared database, and for each project a media database and a directory of private
 * files. Deleting a cut goes through the record, the setting about the known cut and the media in
 * turn. The listing and measuring functions look at the directories alone and find them by their
 * common name prefix, so they work without opening a database.
 */
import {
  damagedCutKey,
  EDITOR_DB_NAMES,
  EDITOR_STORE_NAMES,
  mediaDatabaseName,
  mediaDirectoryName,
} from '@/common/editorStores';
import { createLog } from '@/common/log';
import { removeSetting, settingsPrefixes } from '@/common/settings';
import type { ProjectListEntry } from '@/storage/projects/records';
import { readProjectsList } from '../lists/projectLists';
import { cutFilesOf } from './editorCuts';

const log = createLog('cutProjectStore');

/** The video editor alone creates and upgrades its database. Nothing when there is none, or it can't be had. */
function openExistingDatabase(): Promise<IDBDatabase | undefined> {
  return new Promise(resolve => {
    const request = indexedDB.open(EDITOR_DB_NAMES.projects);
    let isMissing = false;
    // Opening without a version fires this only when the database doesn't exist. Aborting undoes
    // its creation and leads to onerror, where isMissing keeps the expected case out of the log.
    request.onupgradeneeded = () => {
      isMissing = true;
      request.transaction?.abort();
    };
    // The caller goes on without the database. Should the connection still come later, it is
    // closed at once, or it would stay open unowned and block upgrades and deletions.
    request.onblocked = () => {
      log.warn('打开共享 projects 库被阻塞——检查 iframe 是否仍挂载');
      request.onsuccess = () => request.result.close();
      resolve(undefined);
    };
    request.onerror = event => {
      event.preventDefault();
      if (!isMissing) log.warn('打开共享 projects 库失败', request.error);
      resolve(undefined);
    };
    request.onsuccess = () => resolve(request.result);
  });
}

async function deleteRecord(id: string): Promise<void> {
  const database = await openExistingDatabase();
  try {
    // Asking for a transaction on a store that doesn't exist would throw. The connection is closed
    // on this way out too.
    if (!database?.objectStoreNames.contains(EDITOR_STORE_NAMES.projects)) return;
    await new Promise((resolve, reject) => {
      const transaction = database.transaction(EDITOR_STORE_NAMES.projects, 'readwrite');
      const records = transaction.objectStore(EDITOR_STORE_NAMES.projects);
      for (const key of [id, damagedCutKey(id)]) records.delete(key);
      // Only the completed transaction means that both keys are gone. Deleting a key that isn't
      // there is no error.
      transaction.oncomplete = resolve;
      transaction.onabort = () => reject(transaction.error);
    });
  } finally {
    database?.close();
  }
}

async function deleteMedia(id: string): Promise<void> {
  await new Promise((resolve, reject) => {
    const request = indexedDB.deleteDatabase(mediaDatabaseName(id));
    // A blocked deletion goes through when the last connection closes.
    request.onsuccess = request.onblocked = resolve;
    request.onerror = () => reject(request.error);
  });
  const root = await navigator.storage.getDirectory();
  // A cut without a directory counts as deleted; any other error goes on to the caller.
  await root.removeEntry(mediaDirectoryName(id), { recursive: true }).catch(error => {
    if (error.name !== 'NotFoundError') throw error;
  });
}

/** Removes the cut that the video editor keeps for a project, with its media. Never fails. */
export async function deleteCutProject(id: string): Promise<void> {
  // Each failure is caught on its own, so that a record that can't be deleted doesn't keep the
  // media from going.
  await deleteRecord(id).catch(error => log.warn('删工程记录失败', error));
  removeSetting(`${settingsPrefixes.knownCut}${id}`);
  await deleteMedia(id).catch(error => log.warn('删工程素材失败', error));
}

async function listMediaDirectories(): Promise<FileSystemDirectoryHandle[]> {
  const directories: FileSystemDirectoryHandle[] = [];
  for await (const entry of (await navigator.storage.getDirectory()).values()) {
    if (entry.kind === 'directory' && entry.name.startsWith(mediaDirectoryName(''))) directories.push(entry);
  }
  return directories;
}

/** The files of all cuts. Their records are the databases'. */
export async function removeCutFiles(): Promise<void> {
  const root = await navigator.storage.getDirectory();
  // The list is complete before the first removal, so nothing is removed from a directory while it
  // is being iterated.
  for (const { name } of await listMediaDirectories()) await root.removeEntry(name, { recursive: true });
}

/** The user's projects whose cuts have media here. */
export async function listProjectsWithCutFiles(): Promise<ProjectListEntry[]> {
  const directories = new Set<string>();
  for await (const name of (await navigator.storage.getDirectory()).keys()) directories.add(name);
  const found: ProjectListEntry[] = [];
  // An empty directory doesn't count: the project must have at least one file in it.
  for (const entry of readProjectsList())
    if (directories.has(mediaDirectoryName(entry.id)) && (await cutFilesOf(entry.id).list()).length > 0)
      found.push(entry);
  return found;
}

/**
 * Adds up the files directly inside; directories within are not entered.
 */
async function directorySize(directory: FileSystemDirectoryHandle): Promise<number> {
  let bytes = 0;
  for await (const entry of directory.values())
    if (entry.kind === 'file') bytes += (await entry.getFile()).size;
  return bytes;
}

export interface CutMediaUsage {
  bytes: number;
  /** The cuts that have media. */
  projectCount: number;
}

export async function estimateCutMediaBytes(): Promise<CutMediaUsage> {
  const usage = { bytes: 0, projectCount: 0 };
  for (const directory of await listMediaDirectories()) {
    const bytes = await directorySize(directory);
    usage.bytes += bytes;
    // Directories of 4 and 0 bytes give 4 bytes and one project.
    if (bytes > 0) usage.projectCount++;
  }
  return usage;
}
