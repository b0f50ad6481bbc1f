import { expect, test } from 'vitest';
import {
  credentialNames,
  readSetting,
  removeSetting,
  restoreSettings,
  settingsKeys,
  settingsPrefixes,
  writeSetting,
} from './settings';
import { readWritesSince } from './settingsJournal';

const { theme: kept, homeSort: gone, homeView: made } = settingsKeys;

test('what the settings store has lost comes back, and nothing newer goes', async () => {
  localStorage.clear();
  writeSetting(kept, 'old');
  writeSetting(gone, 'x');
  const onDisk = Object.entries(localStorage);
  writeSetting(kept, 'new');
  writeSetting(made, 'x');
  removeSetting(gone);
  await expect
    .poll(async () => (await readWritesSince(0)).map(({ key }) => key))
    .toEqual(expect.arrayContaining([kept, made, gone]));
  expect(await restoreSettings()).toBe(false);

  localStorage.clear();
  for (const [key, value] of onDisk) localStorage.setItem(key, value);
  // By an earlier version, which knows nothing of this.
  localStorage.setItem('other', 'x');
  expect(await restoreSettings()).toBe(true);
  expect([kept, made, gone, 'other'].map(readSetting)).toEqual(['new', 'x', null, 'x']);
  expect(readSetting(settingsKeys.settingsWrittenAt)).toBe(String((await readWritesSince(0)).at(-1)?.at));
  expect(await restoreSettings()).toBe(false);
});

test('what is written while others are looked for stays', async () => {
  writeSetting(kept, 'old');
  await expect.poll(async () => (await readWritesSince(0)).at(-1)?.value).toBe('old');
  localStorage.removeItem(settingsKeys.settingsWrittenAt);
  const restoring = restoreSettings();
  writeSetting(kept, 'new');
  await restoring;
  expect(readSetting(kept)).toBe('new');
});

test('no setting has the key of another, or one that a family could have', () => {
  const keys = [settingsKeys, credentialNames].flatMap<string>(Object.values);
  const families = Object.values(settingsPrefixes);
  const isTaken = (key: string, at: number) =>
    keys.indexOf(key) !== at || families.some(prefix => key.startsWith(prefix));
  expect(keys.filter(isTaken)).toEqual([]);
});
