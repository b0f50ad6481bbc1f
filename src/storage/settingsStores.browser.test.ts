/*
 * Drives the stores that live in the settings against the browser's localStorage, to see what
 * survives when a write is refused, ends late or meets another window's. Marks, lists and presets
 * are called directly; the storage root is resolved through a stubbed desktop bridge. Both
 * localStorage and the bridge are global, so the hooks empty the one before each test and take the
 * other away after it.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { onWindowEvent } from '@/common/windowEvents';
import { createCustomOptionsManager } from './presets/customOptions';
import { clearProjectUnsynced, hasUnsyncedLocalCopy, markProjectUnsynced } from './projects/unsyncedMarks';
import { createSettingsList } from './settingsList';
import { readRememberedRoot, resolveStorageRoot } from './storageRoot';

beforeEach(() => localStorage.clear());
afterEach(() => {
  vi.restoreAllMocks();
  globalThis.DesktopBridge = undefined;
});

/**
 * Only `setItem` fails, as it does when the quota is used up. Reading and removing still work, so
 * a mark can be cleared while the store is full.
 */
const fillSettings = () =>
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });

test('a push that ends late does not hide a newer local copy', () => {
  markProjectUnsynced('p', 1);
  markProjectUnsynced('p', 2);
  clearProjectUnsynced('p', 1);
  expect(hasUnsyncedLocalCopy('p')).toBe(true);
  fillSettings();
  // The refused write leaves 2 in the store and 3 in the page's memory. Memory is asked first, so
  // clearing up to 2 finds 3 > 2 and keeps the mark; by the stored 2 alone it would be gone.
  markProjectUnsynced('p', 3);
  clearProjectUnsynced('p', 2);
  expect(hasUnsyncedLocalCopy('p')).toBe(true);
  clearProjectUnsynced('p');
  expect(hasUnsyncedLocalCopy('p')).toBe(false);
});

test('what a full store refuses waits, and takes nothing away that other windows store meanwhile', () => {
  interface Item {
    id: string;
    text?: string;
  }
  const open = () => createSettingsList(settingsKeys.promptLibrary, (value): value is Item => !!value);
  // Two lists under one key stand for two windows: they share what is stored, but each remembers
  // its own refused change.
  const [own, other] = [open(), open()];
  own.write([{ id: 'a' }, { id: 'b' }, { id: 'c' }]);
  const full = fillSettings();
  expect(own.write([{ id: 'a', text: 'mine' }, { id: 'b' }])).toBe(false);
  full.mockRestore();
  other.write([{ id: 'a' }, { id: 'b', text: 'theirs' }, { id: 'c' }, { id: 'd' }]);
  // The refused change is replayed on what the other window stored: `a` was changed here and wins,
  // `b` was not and takes their text, `c` was removed here and stays away, `d` is unknown to the
  // change and goes to the end.
  const both = [{ id: 'a', text: 'mine' }, { id: 'b', text: 'theirs' }, { id: 'd' }];
  expect(own.read()).toEqual(both);
  // Once the merged list is stored, the refused change is forgotten; kept any longer, it would be
  // laid over later writes of the other window.
  own.write(own.read());
  expect([other.read(), own.unstored()]).toEqual([both, undefined]);
});

test('presets: made, changed and shared, with their prompts at hand once a list was read', async () => {
  const presets = createCustomOptionsManager();
  const made = await presets.create({ category: 'style', name: ' 水墨 ', description: '', prompt: 'ink ' });
  const updated = await presets.update(made, {
    name: '水彩',
    description: '',
    prompt: 'water',
    coverUrl: 'c',
  });
  await presets.markShared(made.id, 't');
  expect(await presets.list('style')).toEqual([{ ...updated, sharedTemplateId: 't' }]);
  // An emptied cover has to come back as an empty string, not as the earlier 'c'.
  expect((await presets.update(made, { name: '', description: '', prompt: '', coverUrl: '' })).coverUrl).toBe(
    '',
  );

  // A second manager starts with nothing at hand: its synchronous maps stay empty until a list has
  // been awaited.
  const later = createCustomOptionsManager();
  expect(later.getPromptMapSync('style')).toEqual({});
  await later.list('style');
  expect(later.getNameMapSync('style')).toEqual({ [made.id]: '' });
  expect(later.getTemplateIdMapSync('style')).toEqual({});
  await later.remove(made.id);
  expect(later.readAll()).toEqual([]);
});

// Each row gives a title, what host and settings know, the root expected without `ensureDefault`,
// and the one expected with it.
test.each([
  ['the host knows a root', { root: '/host', remembered: '/old' }, '/host', '/host'],
  ['the remembered folder is there', { remembered: ' /old ' }, '/old', '/old'],
  ['the remembered folder is gone', { remembered: '/gone' }, '', '/default'],
  ['nothing is known', {}, '', '/default'],
])(
  'storage root: %s',
  async (_, { root, remembered }: { root?: string; remembered?: string }, plain, ensured) => {
    const setStorageConfig = vi.fn(async ({ rootPath }: { rootPath: string }) => ({
      success: true as const,
      rootPath,
    }));
    enterDesktop({
      getStorageConfig: async () => ({ success: true, rootPath: root }),
      setStorageConfig,
      // Only the exact '/old' is accessible, so the remembered ' /old ' passes only if it is
      // trimmed before the check.
      checkDirectory: async path => ({ exists: true, isDirectory: true, accessible: path === '/old' }),
      getDefaultStoragePath: async () => ({ success: true, defaultPath: '/default' }),
    });
    const stored = { other: 1, rootPath: remembered };
    localStorage.setItem(settingsKeys.storageSettings, JSON.stringify(stored));
    expect(await resolveStorageRoot()).toBe(plain);
    expect(await resolveStorageRoot({ ensureDefault: true })).toBe(ensured);
    expect(readRememberedRoot()).toBe(ensured);
    expect(JSON.parse(localStorage.getItem(settingsKeys.storageSettings) ?? '')).toMatchObject({ other: 1 });
    // A root that the host knows is only remembered, never set again. A remembered folder is
    // handed to the host on both calls; the default only on the one with `ensureDefault`.
    expect(setStorageConfig).toHaveBeenCalledTimes(root ? 0 : plain ? 2 : 1);
  },
);

test('a folder that the host refuses is not taken, and its reason is told once', async () => {
  const told: string[] = [];
  onTestFinished(onWindowEvent('global-toast', ({ message }) => void told.push(message)));
  enterDesktop({
    getStorageConfig: async () => ({ success: true }),
    getDefaultStoragePath: async () => ({ success: true, defaultPath: '/default' }),
    setStorageConfig: async () => ({ success: false, error: '磁盘已写保护' }),
  });
  // The second attempt fails with the same reason and stays silent. That reason is kept in a
  // module variable which no hook resets, so another test that needs the toast must use a
  // different error text.
  for (const _ of [1, 2]) expect(await resolveStorageRoot({ ensureDefault: true })).toBe('');
  expect(readRememberedRoot()).toBe('');
  expect(told).toEqual([expect.stringContaining('磁盘已写保护')]);
});

test('the browser edition has no folder', async () => {
  expect(await resolveStorageRoot()).toBe('cloud');
});
