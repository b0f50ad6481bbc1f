/*
 * Checks the version order, the forced upgrade online and offline, and what becomes of a pending
 * update. The upgrade cases run on in-memory parts that share one cache.
 */
import { expect, test } from 'vitest';
import {
  type ForceUpgradeCache,
  readUpdateCheckAnswer,
  type UpdateCheckAnswer,
} from '@/common/bridge/updateApi';
import { compareVersions } from '@/common/versions';
import { checkForceUpgrade } from './forceUpgrade';
import { classifyPending } from './settle';

test('versions are ordered by their numbers, then by their tags', () => {
  const rising = [
    'abc',
    '1.2.0-rc.1',
    '1.2.0-alpha.9',
    '1.2.0-beta.2',
    '1.2.0-beta.10',
    '1.2.0',
    '1.9.0',
    '1.10.0',
  ];
  // Sorting starts from the reverse, so the order must come from the comparison: beta.2 before
  // beta.10, 1.9.0 before 1.10.0.
  expect(rising.toReversed().sort(compareVersions)).toEqual(rising);
});

test.each<[UpdateCheckAnswer['forceUpgrade'], online: boolean, offline: boolean]>([
  [{ required: true, minVersion: '1.5.0' }, true, true],
  [{ required: true, minVersion: '1.4.0' }, true, false],
  [{ required: false, minVersion: '1.5.0' }, false, true],
  [{ required: true }, false, false],
  [undefined, false, false],
])('1.4.0 after the answer %j: blocked %s, then offline %s', async (forceUpgrade, online, offline) => {
  // This minimum would block 1.4.0 offline, so the rows without a `minVersion` pass only if the
  // online answer clears it.
  let cache: ForceUpgradeCache | null = { minRequiredVersion: '9.0.0', checkedAt: 1 };
  const check = (fetchUpdateCheck: () => Promise<UpdateCheckAnswer>) =>
    checkForceUpgrade({
      fetchUpdateCheck,
      readCache: async () => cache,
      writeCache: async written => (cache = written),
      clearCache: async () => (cache = null),
      getCurrentVersion: async () => '1.4.0',
      getPlatform: () => 'linux',
      now: () => 2,
    });
  // The online check must come first, as it sets the cache that the next two read. An answer that
  // reports failure has to act like no connection and leave the cached minimum in place.
  expect((await check(async () => ({ forceUpgrade }))).blocked).toBe(online);
  expect((await check(async () => readUpdateCheckAnswer({ success: false }))).blocked).toBe(offline);
  expect((await check(() => Promise.reject(new Error('offline')))).blocked).toBe(offline);
});

// A newer running version counts as installed, and another offered version makes the update stale
// even after two attempts.
test.each([
  ['1.3.0', undefined, 1, 'installed'],
  ['1.4.0', undefined, 0, 'installed'],
  ['1.2.0', '1.3.0', 0, 'resume'],
  ['1.2.0', '1.3.0', 2, 'not_applied'],
  ['1.2.0', '1.4.0', 2, 'stale'],
])(
  '1.3.0 pending while %s runs, %s is offered, after %i attempts: %s',
  (running, offered, installAttempts, outcome) => {
    const pending = { version: '1.3.0', downloadedAt: 1, installAttempts, lastAttemptAt: 0 };
    expect(classifyPending(pending, running, offered)).toBe(outcome);
  },
);
