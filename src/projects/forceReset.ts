import { isEditorDatabase } from '@/common/editorStores';
import { listSettings, readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { avatarAssetDatabase, avatarDatabase, nodeWorkDatabase } from '@/storage/collections/databases';
import { deleteAllDatabases } from '@/storage/database/connection';
import { databaseManager } from '@/storage/services';
import { flushProjects } from './flushing';
import { currentProject } from './open/openProject';

const kept: readonly string[] = [
  settingsKeys.login,
  settingsKeys.accountId,
  settingsKeys.theme,
  settingsKeys.customThemes,
  settingsKeys.parloKeySource,
];

/** Paid work that lies nowhere else. */
const keptDatabases: readonly string[] = [nodeWorkDatabase, avatarDatabase, avatarAssetDatabase];

/**
 * Deletes everything that the page has stored on this device, except the login, the theme, the cuts, the digital humans and what lies in the system's
 * credential store, and loads the page anew. The files below the storage root stay.
 */
export async function forceReset(reloadPage = () => location.reload()): Promise<void> {
  const keptValues = kept.map(key => [key, readSetting(key)] as const);
  writeSetting(settingsKeys.forceReset, 'true');
  const openId = currentProject()?.id;
  if (openId) await (await import('./cut/projectCuts')).keepCut(openId);
  // From there the projects come back.
  await flushProjects();
  // A database that is still open is deleted when its last connection closes, which may be never.
  await databaseManager.closeDB();
  // They are whole, and may hold what no project has yet.
  await deleteAllDatabases(name => isEditorDatabase(name) || keptDatabases.includes(name));
  for (const key of listSettings('')) if (!kept.includes(key)) removeSetting(key);
  // A damaged store takes the settings with it.
  for (const [key, value] of keptValues) if (value !== null) writeSetting(key, value);
  reloadPage();
}
