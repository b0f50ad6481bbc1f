import { readSetting, settingsKeys, writeSetting } from '@/common/settings';

/** Where the browser stores nothing, it counts until the page loads anew. */
let wasSeen = false;

export const isIntroSeen = (): boolean => wasSeen || readSetting(settingsKeys.musicIntroSeen) === '1';

export function markIntroSeen(): void {
  wasSeen = true;
  writeSetting(settingsKeys.musicIntroSeen, '1');
}
