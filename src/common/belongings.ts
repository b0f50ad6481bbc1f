import { databases, removeDatabase } from './databases';
import { listSettings, removeSetting, settings, settingsFamilies } from './settings';

/**
 * To whom something stored belongs. Each setting and each database says it where it is declared, and what removes it
 * follows from that:
 *
 * - `login`: what the page knows of whoever is logged in
 * - `account`: an account's records, which its cloud holds too
 * - `projects`: projects and what is noted of them; the desktop has them as files, the browser edition in the cloud
 * - `work`: what the user has made or paid for, and what lies nowhere else
 * - `device`: how the studio is set up here, and what can be fetched again
 * - `everyone`: what tells whose the rest is, what names its account itself, and what suits any user of this device
 */
export type Owner = 'login' | 'account' | 'projects' | 'work' | 'device' | 'everyone';

const removedBy = {
  logout: ['login'],
  /** In the browser edition, besides. Its account's next login brings them back. */
  browserLogout: ['account', 'projects'],
  /** Browser edition: another account takes over, or this one was deleted. */
  otherAccount: ['account', 'projects', 'work'],
  reset: ['device'],
  /** For a page that doesn't start. */
  emptiedCache: ['device', 'login'],
} satisfies Record<string, Owner[]>;

export type Removal = keyof typeof removedBy;

const isRemoved = (owner: Owner, removal: Removal) => (removedBy[removal] as Owner[]).includes(owner);

/** Settings that nobody declares were left by earlier versions. */
function ownerOfSetting(key: string): Owner {
  const own = Object.values(settings).find(declared => declared.key === key);
  const family = Object.values(settingsFamilies).find(declared => key.startsWith(declared.key));
  return (own ?? family)?.belongsTo ?? 'device';
}

export const settingsOf = (owner: Owner): string[] =>
  Object.values(settings).flatMap(({ key, belongsTo }) => (belongsTo === owner ? [key] : []));

export function removeSettings(removal: Removal): void {
  for (const key of listSettings('')) if (isRemoved(ownerOfSetting(key), removal)) removeSetting(key);
}

/** Where the browser can't list its databases, those are tried that are known by name. */
export async function removeDatabases(removal: Removal): Promise<void> {
  const known = Object.values(databases);
  const stored = await indexedDB.databases().catch(() => known);
  for (const { name = '' } of stored) {
    const declared = known.find(own => own.name === name) ?? known.find(own => name.startsWith(own.name));
    if (declared && isRemoved(declared.belongsTo, removal)) await removeDatabase(name);
  }
}
