import type { AccountDataCounts } from '@/account/neighbours';
import { createLog } from '@/common/log';
import { listSettings, removeSetting, settingsKeys, settingsPrefixes } from '@/common/settings';
import { recipeStore } from '@/market/recipes/recipeStore';
import { getSyncDb } from '@/platform/cloudMedia/syncDb';
import { getWebMediaContext } from '@/platform/web/context';
import { indexMirror } from '@/projects/lists/indexMirror';
import { refreshProjectLists } from '@/projects/lists/projectLists';
import {
  type DatabaseOpener,
  getMusicDB,
  getNodeWorkDB,
  getToolboxDB,
} from '@/storage/collections/databases';
import { promptLibraryManager } from '@/storage/library/promptLibrary';
import { countUnsyncedProjects } from '@/storage/projects/unsyncedMarks';
import { databaseManager } from '@/storage/services';
import { syncedSettingsKeys } from '@/storage/sync/accountSwitch/snapshot';
import { createAdapters } from '@/storage/sync/adapters/createAdapters';
import { forgetChat } from '@/workbenches/chat/conversation/forgetChat';

const log = createLog('webAccountData');

const accountKeys = [
  ...syncedSettingsKeys,
  settingsKeys.chatAssistants,
  settingsKeys.chatDraft,
  settingsKeys.chatMaxTokens,
  settingsKeys.chatModel,
  settingsKeys.chatTemperature,
  settingsKeys.chatTemplates,
  settingsKeys.conversations,
  settingsKeys.deletedProjects,
  settingsKeys.missedWrites,
  settingsKeys.projectsIndex,
  settingsKeys.trashedProjects,
  settingsKeys.uploadCache,
];

/** Works that never sync: they stay over a logout, and go when another account takes the browser. */
const toolboxes = { open: getToolboxDB, store: 'toolboxes' };
const songs = { open: getMusicDB, store: 'songs' };
const recipeKeys = [
  settingsKeys.recipes,
  settingsKeys.localRecipes,
  settingsKeys.recipeFolders,
  settingsKeys.recipeCategories,
];
const waitingResults = { open: getNodeWorkDB, store: 'outcomes' };

async function countWorks({ open, store }: { open: DatabaseOpener; store: string }): Promise<number> {
  try {
    return await (await open()).count(store);
  } catch (error) {
    log.warn('数本机作品失败，按 0 处理', store, error);
    return 0;
  }
}

/** Browser edition: what exists only in this browser. */
export async function countAccountData(): Promise<AccountDataCounts> {
  const { store } = await getWebMediaContext();
  const [failedMedia, toolboxCount, songCount, resultCount] = await Promise.all([
    store.countGivenUp(),
    countWorks(toolboxes),
    countWorks(songs),
    countWorks(waitingResults),
  ]);
  return {
    projects: countUnsyncedProjects(),
    outbox: resultCount,
    failedMedia,
    toolboxes: toolboxCount,
    songs: songCount,
    recipes: recipeStore.list().length,
  };
}

/** Browser edition: removes an account's data. Changes that wait for its cloud stay for its next login. */
export async function wipeAccountData({ switching = false, accountDeleted = false } = {}): Promise<void> {
  const syncDb = await getSyncDb();
  const { store: media, projects } = await getWebMediaContext();
  if (accountDeleted) await Promise.all([media.clearUploadQueue(), syncDb.clearOutbox()]);
  indexMirror.resetProjectsIndexMirror();
  const prefixed = Object.values(settingsPrefixes).flatMap(listSettings);
  for (const key of [...accountKeys, ...prefixed]) removeSetting(key);
  promptLibraryManager.dropUnstored();
  await forgetChat();
  const database = await databaseManager.getDB();
  await Promise.all(Array.from(database.objectStoreNames, store => database.clear(store)));
  const work = await getNodeWorkDB();
  await Promise.all(Array.from(work.objectStoreNames, store => work.clear(store)));
  await media.clearAccountState();
  projects.forgetRevisions();
  await syncDb.pruneOwners('');
  if (switching) for (const key of recipeKeys) removeSetting(key);
  if (switching) for (const { open, store } of [toolboxes, songs]) await (await open()).clear(store);
  refreshProjectLists();
  for (const adapter of createAdapters()) adapter.notifyChanged();
}
