import { settingsKeys, settingsPrefixes } from '@/common/settings';

const keptKeys: string[] = [
  // Reports that wait to be sent: they may tell why the page had to be rescued.
  settingsKeys.telemetryOutbox,
  // The user's own lists, and whose they are: without that, the next account would get them.
  settingsKeys.assetFolders,
  settingsKeys.assetCategories,
  settingsKeys.promptLibrary,
  settingsKeys.recipes,
  settingsKeys.localRecipes,
  settingsKeys.recipeFolders,
  settingsKeys.recipeCategories,
  settingsKeys.myVoices,
  settingsKeys.voiceFavorites,
  settingsKeys.lastOwner,
  settingsKeys.accountSwitch,
  settingsKeys.browserOwner,
];
/** While the page's database is damaged, these are the only copy of the user's projects and their media. */
const keptPrefixes = [settingsPrefixes.project, settingsPrefixes.unsyncedProject, settingsPrefixes.medium];

const isKept = (key: string) => keptKeys.includes(key) || keptPrefixes.some(prefix => key.startsWith(prefix));

/** Empties the settings store, so that no stored value can keep the page from starting. */
export function clearLocalCache(): void {
  for (const key of Object.keys(localStorage)) {
    if (!isKept(key)) localStorage.removeItem(key);
  }
}
