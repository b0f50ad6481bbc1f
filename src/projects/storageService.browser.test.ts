import { openDB } from 'idb';
import { expect, test } from 'vitest';
import { mediaDatabaseName } from '@/common/editorStores';
import { settingsKeys } from '@/common/settings';
import {
  avatarDatabase,
  getAvatarDB,
  getNodeWorkDB,
  nodeWorkDatabase,
} from '@/storage/collections/databases';
import { forceReset } from './forceReset';
import { storageService } from './storageService';

const bytesOf = async (url: string | null) => url && (await (await fetch(url)).text());

test('media of earlier versions are found under both of their names', async () => {
  const database = await storageService.dbManager.getDB();
  await database.put('media', new Blob(['a']), 'asset-1');
  expect(await bytesOf(await storageService.getAsset('1'))).toBe('a');
  expect(await bytesOf(await storageService.getAsset('asset-1'))).toBe('a');
  expect(await storageService.getAsset('asset-2')).toBeNull();
});

test('a reset leaves the login, the theme, the cuts, the digital humans and paid results that wait, and nothing else', async () => {
  const kept = {
    [settingsKeys.login]: 'me',
    [settingsKeys.accountId]: '7',
    [settingsKeys.theme]: 'dark',
    [settingsKeys.customThemes]: '[]',
  };
  for (const [key, value] of Object.entries({ ...kept, other: 'x' })) localStorage.setItem(key, value);
  await storageService.saveProject('p', { nodes: [], connections: [], projectName: '' }).catch(() => {});
  const cutMedia = mediaDatabaseName('p');
  (await openDB('someone-else', 1)).close();
  (await openDB(cutMedia, 1)).close();
  await Promise.all([getAvatarDB(), getNodeWorkDB()]);

  let isReloaded = false;
  await forceReset(() => {
    isReloaded = true;
  });
  expect({ ...localStorage }).toEqual(kept);
  const names = (await indexedDB.databases()).map(({ name }) => name);
  expect(names).toContain(cutMedia);
  expect(names.filter(name => !name?.startsWith('video-editor-')).sort()).toEqual([
    avatarDatabase,
    nodeWorkDatabase,
  ]);
  expect(isReloaded).toBe(true);
});
