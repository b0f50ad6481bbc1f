/*
 * Drives presence sweeps with fake timers against a cloud that is just a set of hashes. Each
 * `setUp` makes its own presence, so misses and back-off don't carry over between tests. The tests
 * change the sets between sweeps and then move the clock by whole intervals; the async advance
 * also lets a sweep's promises settle before anything is checked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createCloudPresence } from './cloudPresence';
import { mediaSyncStateOf } from './syncState';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function setUp() {
  const cloud = new Set<string>();
  const inCloud = vi.fn(async (hashes: string[]) => hashes.filter(hash => cloud.has(hash)));
  // Does nothing until the first watch registers its listener, which then replaces `apply`.
  const library = { apply() {} };
  const givenUp = new Set<string>();
  const presence = createCloudPresence({
    inCloud,
    givenUp: async () => givenUp,
    onLibraryApplied: apply => Object.assign(library, { apply }),
  });
  const onPresent = vi.fn();
  const watch = (hash: string, slow = false) =>
    presence.watchCloudPresence({ hash, slow, retryMs: 30_000, onPresent });
  return { cloud, givenUp, inCloud, library, presence, onPresent, watch };
}

test('views that wait for one medium share a query, and hear of it less and less often', async () => {
  const { cloud, inCloud, presence, onPresent, watch } = setUp();
  const stops = [watch('a'), watch('a')];
  await vi.advanceTimersByTimeAsync(30_000);
  expect(inCloud.mock.calls).toEqual([[['a']]]);
  expect(presence.isAbsentFromCloud('a')).toBe(true);

  cloud.add('a');
  const heard = [];
  for (let sweep = 0; sweep < 7; sweep++) {
    await vi.advanceTimersByTimeAsync(30_000);
    heard.push(onPresent.mock.calls.length);
  }
  // Two views hear each hit. The sweep at 60 s finds the medium and sets a wait of 60 s, so the
  // one at 90 s is silent and the one at 120 s passes. The wait then doubles to 120 s, which
  // silences 150, 180 and 210 s until 240 s.
  expect(heard).toEqual([2, 2, 4, 4, 4, 4, 6]);
  for (const stop of stops) stop();
  expect(vi.getTimerCount()).toBe(0);
});

test('slow probes wait for the fifth sweep unless the library changes; a failed batch spoils no other', async () => {
  const { cloud, inCloud, library, onPresent, watch } = setUp();
  for (let index = 0; index < 201; index++) watch(`h${index}`, true);
  cloud.add('h0').add('h200');
  // These are ticks 1 to 3, and a slow probe is due only when the tick divides by 5.
  await vi.advanceTimersByTimeAsync(90_000);
  expect(inCloud).not.toHaveBeenCalled();

  inCloud.mockRejectedValueOnce(new Error('offline'));
  library.apply();
  await vi.advanceTimersByTimeAsync(0);
  // The 201 hashes make batches of 200 and 1. The first one fails, so `h0` goes unreported
  // although it is in the cloud, and only `h200` is heard of.
  expect(inCloud.mock.calls.map(([hashes]) => hashes.length)).toEqual([200, 1]);
  expect(onPresent).toHaveBeenCalledTimes(1);
});

test('what doesn’t come in four sweeps was left behind, until it comes; without a network nothing is known', async () => {
  const { cloud, inCloud, presence } = setUp();
  const onLeftBehind = vi.fn();
  presence.watchCloudPresence({
    hash: 'a',
    slow: false,
    retryMs: 30_000,
    onPresent: () => {},
    onLeftBehind,
  });
  inCloud.mockRejectedValueOnce(new Error('offline'));
  // The failed first question counts as no miss, so four sweeps leave three misses; the fifth
  // sweep brings the fourth, which is the limit.
  await vi.advanceTimersByTimeAsync(4 * 30_000);
  expect(presence.isLeftBehind('a')).toBe(false);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(onLeftBehind).toHaveBeenCalledOnce();
  expect(presence.isLeftBehind('a')).toBe(true);
  cloud.add('a');
  await vi.advanceTimersByTimeAsync(30_000);
  expect(presence.isLeftBehind('a')).toBe(false);
});

test('what its device couldn’t upload is said to be so at the first sweep, until it comes', async () => {
  const { cloud, givenUp, presence } = setUp();
  const onLeftBehind = vi.fn();
  const probe = { hash: 'a', slow: false, retryMs: 30_000, onPresent: () => {}, onLeftBehind };
  presence.watchCloudPresence(probe);
  givenUp.add('a');
  await vi.advanceTimersByTimeAsync(30_000);
  // One miss is far below four, so this call comes from the given-up set alone.
  expect([onLeftBehind.mock.calls.length, presence.hasFailedUpload('a')]).toEqual([1, true]);
  cloud.add('a');
  await vi.advanceTimersByTimeAsync(30_000);
  // The hash is still in `givenUp`; being found is enough, because a failed upload must also be
  // absent.
  expect(presence.hasFailedUpload('a')).toBe(false);
});

test('a file that the cloud’s copy of a project names by its path stays on its device', () => {
  // Expects a platform without local files; with them, all three would be undefined.
  const states = [`asset://${'a'.repeat(64)}`, 'asset:///home/anna/film.mp4', 'blob:1'].map(mediaSyncStateOf);
  expect(states).toEqual(['pending', 'local-only', undefined]);
});
