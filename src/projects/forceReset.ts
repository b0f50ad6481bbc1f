import { isEditorDatabase } from '@/common/editorStores';
import { listSettings, readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { nodeWorkDatabase } from '@/storage/collections/databases';
import { deleteAllDatabases } from '@/storage/database/connection';
import { databaseManager } from '@/storage/services';
import { flushProjects } from './flushing';

const kept: readonly string[] = [
  settingsKeys.login,
  settingsKeys.accountId,
  settingsKeys.theme,
  settingsKeys.customThemes,
  settingsKeys.parloKeySource,
];

/**
 * Deletes everything that the page has stored on this device, except the login, the theme, the cuts and what lies in the system's
 * credential store, and loads the page anew. The files below the storage root stay.
 */
export async function forceReset(reloadPage = () => location.reload()): Promise<void> {
  const keptValues = kept.map(key => [key, readSetting(key)] as const);
  writeSetting(settingsKeys.forceReset, 'true');
  // From there the projects come back.
  await flushProjects();
  // A database that is still open is deleted when its last connection closes, which may be never.
  await databaseManager.closeDB();
  // Cuts, and results that wait for their project, have no copy on the disk to come back from.
  await deleteAllDatabases(name => isEditorDatabase(name) || name === nodeWorkDatabase);
  for (const key of listSettings('')) if (!kept.includes(key)) removeSetting(key);
  // A damaged store takes the settings with it.
  for (const [key, value] of keptValues) if (value !== null) writeSetting(key, value);
  reloadPage();
}
