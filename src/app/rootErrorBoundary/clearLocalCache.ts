import { settingsKeys, settingsPrefixes } from '@/common/settings';

/** Reports that wait to be sent: they may tell why the page had to be rescued. */
const keptKeys: string[] = [settingsKeys.telemetryOutbox];
/** While the page's database is damaged, these are the only copy of the user's projects and their media. */
const keptPrefixes = [settingsPrefixes.project, settingsPrefixes.unsyncedProject, settingsPrefixes.medium];

const isKept = (key: string) => keptKeys.includes(key) || keptPrefixes.some(prefix => key.startsWith(prefix));

/** Empties the settings store, so that no stored value can keep the page from starting. */
export function clearLocalCache(): void {
  for (const key of Object.keys(localStorage)) {
    if (!isKept(key)) localStorage.removeItem(key);
  }
}
