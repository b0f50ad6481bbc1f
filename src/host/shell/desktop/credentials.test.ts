/*
 * Tries the credential stores on files in one temporary folder and on maps in memory that play the
 * system's store. It covers storing in a file, taking a leftover file over into another store,
 * splitting long values into short entries, and telling the other pages of changes.
 */
import { existsSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { type Caller, createChannels } from '../../channels';
import { fileStore, inParts, registerCredentialHandlers, takeOverFile } from './credentials';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-credentials-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('secrets in a file are there for their user only, and survive each other', async () => {
  const file = join(folder, 'inside', 'credentials.json');
  const store = fileStore(file);
  // Both saves start before either has finished. If each read the file and wrote it back
  // regardless of the other, one entry would be lost.
  await Promise.all([store.save('corvane_cookies', 'a=1'), store.save('tavrel_api_key', 'k')]);
  // Windows has no such permission bits.
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600);
  await store.remove('tavrel_api_key');
  // A second store over the same file must find the value too, not just the one that saved it.
  expect(await fileStore(file).read('corvane_cookies')).toBe('a=1');
  expect(await store.read('tavrel_api_key')).toBeNull();

  // JSON cut off in the middle must not block the next save.
  writeFileSync(file, '{"corvane_cook');
  await store.save('tavrel_api_key', 'new');
  expect(await store.read('tavrel_api_key')).toBe('new');
});

// The store starts with "a" under both names. With `isComplete` the file wins, and a name that is
// null or absent in it leaves the store. Without it the store's own entries win, so "old" is
// dropped.
test.each([
  [
    'a login while the system’s store was locked',
    { corvane_cookies: 'b', isComplete: true },
    { corvane_cookies: 'b' },
  ],
  ['a logout then', { corvane_cookies: null, isComplete: true }, {}],
  ['what an earlier version left', { tavrel_api_key: 'old' }, { corvane_cookies: 'a', tavrel_api_key: 'a' }],
])('the system’s store takes over %s, and no file stays', async (_, left, expected) => {
  const file = join(folder, 'left.json');
  writeFileSync(file, JSON.stringify(left));
  const entries = new Map<string, string>(Object.entries({ corvane_cookies: 'a', tavrel_api_key: 'a' }));
  await takeOverFile(file, {
    read: async name => entries.get(name) ?? null,
    save: async (name, value) => void entries.set(name, value),
    remove: async name => void entries.delete(name),
  });
  expect([Object.fromEntries(entries), existsSync(file)]).toEqual([expected, false]);
});

test('a store with short entries keeps long secrets too, and nothing of them after a logout', async () => {
  const entries = new Map<string, string>();
  const store = inParts({
    read: async name => entries.get(name) ?? null,
    async save(name, value) {
      // Stands for a store that refuses long entries, so a value passed on whole would fail the
      // test.
      if (value.length > 1280) throw new Error('too long');
      entries.set(name, value);
    },
    remove: async name => void entries.delete(name),
  });
  // This makes 7088 characters, which need at least six entries of 1280.
  const long = Array.from({ length: 900 }, (_, at) => `c${at}=1`).join('; ');
  // Values grow and shrink in turn, so that parts left from a longer one would spoil a shorter one
  // after it.
  for (const value of ['a=1', long, `${long}; b=2`, 'a=2', long]) {
    await store.save('corvane_cookies', value);
    expect(await store.read('corvane_cookies')).toBe(value);
  }
  await store.remove('corvane_cookies');
  // The size shows that no part stays behind, even one that reading would no longer find.
  expect([await store.read('corvane_cookies'), entries.size]).toEqual([null, 0]);
});

test('every other page hears of a change, in the order of the store', async () => {
  vi.stubEnv('TAVREL_CREDENTIALS', 'file');
  const heard: unknown[] = [];
  const page = (id: string): Caller => ({
    id,
    // Notes who was told and what, without the channel's name.
    push: (_, ...payload) => void heard.push([id, ...payload]),
    onGone: () => () => {},
  });
  const pages = [page('a'), page('b')] as const;
  const channels = createChannels();
  registerCredentialHandlers(channels, join(folder, 'told'), () => [...pages]);
  // The removal is called while the save is still under way, so the order of the news is put to
  // the test.
  await Promise.all([
    channels.call(pages[0], 'credentials:save', ['parlo_api_key', 'sk-1']),
    channels.call(pages[1], 'credentials:remove', ['parlo_api_key']),
  ]);
  // Page "a" saved, so only "b" hears of it; the removal by "b" reaches only "a", and without a
  // value.
  expect(heard).toEqual([
    ['b', { name: 'parlo_api_key', value: 'sk-1' }],
    ['a', { name: 'parlo_api_key' }],
  ]);
  vi.unstubAllEnvs();
});
