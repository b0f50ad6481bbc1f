import { removeSettings } from '@/common/belongings';
import { forgetStoragePath } from '@/common/bridge/roads';
import { listSettings, readSetting, type SettingsKey, settingsKeys, writeSetting } from '@/common/settings';
import { platformHost } from '@/platform/platformHost';
import { replaceDamagedDatabase } from '@/storage/database/rescue';
import { databaseManager } from '@/storage/services';
import { flushProjects } from './flushing';
import { currentProject } from './open/openProject';

/** Where the browser can't even list its databases, none of them can be read or deleted. */
export const canReadDatabases = (): Promise<boolean> =>
  indexedDB.databases().then(
    () => true,
    () => false,
  );

/** Has the browser forget all that it has stored for the page, except the settings. */
async function forgetDatabases(): Promise<void> {
  if (platformHost.kind === 'web') {
    throw new Error('浏览器已无法读取本站的数据库，请在浏览器设置中清除本站的数据后重新登录');
  }
  const settings = listSettings('').map(key => [key, readSetting(key) ?? ''] as const);
  const { ok, status } = await fetch(forgetStoragePath, { method: 'POST' });
  if (!ok) throw new Error(`HTTP ${status}`);
  for (const [key, value] of settings) writeSetting(key as SettingsKey, value);
}

/**
 * For a damaged database: a new one takes its place, with all that can still be read. The settings of this device begin
 * anew, and the page with them.
 */
export async function forceReset(reloadPage = () => location.reload()): Promise<void> {
  writeSetting(settingsKeys.forceReset, 'true');
  const openId = currentProject()?.id;
  if (openId) await (await import('./cut/projectCuts')).keepCut(openId);
  await flushProjects();
  await databaseManager.closeDB();
  await ((await canReadDatabases()) ? replaceDamagedDatabase() : forgetDatabases());
  removeSettings('reset');
  reloadPage();
}
