/*
 * Fills local storage and two databases, runs one reset with a stubbed reload, and checks what is
 * left. Some settings have to survive and others have to go, while the songs and both projects
 * must still be readable through the usual managers afterwards.
 */
import { expect, test, vi } from 'vitest';
import { settingsKeys, settingsPrefixes } from '@/common/settings';
import { getMusicDB } from '@/storage/collections/databases';
import { databaseManager } from '@/storage/services';
import { forceReset } from './forceReset';
import { projectManager } from './services';

test('a reset replaces the damaged database with what can be read of it, and begins the settings of this device anew', async () => {
  const kept = {
    [settingsKeys.login]: 'me',
    [settingsKeys.theme]: 'dark',
    [settingsKeys.recipes]: '[{}]',
    [settingsKeys.lastOwner]: '7',
  };
  const gone = { other: 'x', [settingsKeys.fallbackMode]: 'true', [settingsKeys.promptPanelWide]: '1' };
  for (const [key, value] of Object.entries({ ...kept, ...gone })) localStorage.setItem(key, value);
  const body = { nodes: [], connections: [], projectName: '旧', version: '', timestamp: 1 };
  for (const id of ['p', 'q']) await (await databaseManager.getDB()).put('projects', body, id);
  // Saved since the damage was met.
  const standIn = JSON.stringify({ ...body, projectName: '新', timestamp: 2 });
  // Only `p` gets this later text beside its database record, so after the reset `p` must load as
  // 「新」 while `q` still comes from the database as 「旧」.
  localStorage.setItem(`${settingsPrefixes.project}p`, standIn);
  await (await getMusicDB()).put('songs', { id: 'song' });

  // A real reload would end the test's own page.
  const reloadPage = vi.fn();
  await forceReset(reloadPage);
  expect(reloadPage).toHaveBeenCalledOnce();
  expect(localStorage).toMatchObject({ ...kept, [`${settingsPrefixes.project}p`]: standIn });
  // The array makes the key a single name; as a plain string, a dot in it would be read as a path.
  for (const key of Object.keys(gone)) expect(localStorage, key).not.toHaveProperty([key]);
  expect(await (await getMusicDB()).count('songs')).toBe(1);
  const nameOf = async (id: string) => (await projectManager.loadProject(id))?.projectName;
  expect([await nameOf('p'), await nameOf('q')]).toEqual(['新', '旧']);
});
