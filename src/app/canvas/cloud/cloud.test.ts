/*
 * Checks the remote project watch, the presence session and the remote media sync with stubs in
 * place of network and disk. The clock is faked for each test, so time moves only as a test
 * advances it, and hours of retrying pass at once. The last two tests let the real timers of the
 * code run on that clock and compare what the stubs were asked to do.
 */
import { node } from '@tests/builders/canvas';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProjectSyncMarks } from '@/storage/projects/syncMarks';
import { describePresence, type PresencePeer } from './presence/peers';
import { type BeatResult, openPresenceSession } from './presence/presenceSession';
import { startRemoteMediaSync } from './remoteMediaSync';
import { createRemoteProjectWatch, type RemoteWatchOptions } from './remoteProjectWatch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.clearAllMocks();
});

/**
 * The cloud's version counts as newer here unless a test overrides `compare`. The result holds the
 * options beside `check` and `loadLatest`, so a test can look at the very `reopen` and `marks`
 * that the watch uses.
 */
function watchNewer(given: Partial<RemoteWatchOptions>) {
  const options = {
    projectId: 'p',
    isCurrent: () => true,
    compare: async () => ({ state: 'newer' as const }),
    savesBeforeMarking: false,
    hasUnsavedChanges: () => false,
    saveChanges: async () => true,
    reopen: vi.fn(async () => {}),
    marks: createProjectSyncMarks(),
    ...given,
  };
  return { ...options, ...createRemoteProjectWatch(options) };
}

test.each([
  [false, 1],
  [true, 0],
])(
  'with unsaved changes (%s) a newer version is loaded %i times, asked for or not',
  async (isUnsaved, times) => {
    const changes = { hasUnsavedChanges: () => isUnsaved, saveChanges: async () => !isUnsaved };
    // The automatic watch is checked twice: `compare` gives no rev, so it counts as 0, which beats
    // -1 the first time but not the 0 remembered after it.
    const [automatic, asked] = [watchNewer({ ...changes, isAutomatic: () => true }), watchNewer(changes)];
    await automatic.check();
    await automatic.check();
    await asked.loadLatest('p');
    expect(automatic.reopen).toHaveBeenCalledTimes(times);
    expect(asked.reopen).toHaveBeenCalledTimes(times);
    expect(asked.marks.isProjectRemoteNewer('p')).toBe(isUnsaved);
  },
);

test('peers outlast failed beats for 90 s, and a back end without presence is left alone', async () => {
  const peer: PresencePeer = { label: '甲', mode: 'edit', lastEditAt: Date.now() - 5.9 * 60_000 };
  const beat = vi.fn(async (): Promise<BeatResult> => 'failed').mockResolvedValueOnce([peer]);
  const leave = vi.fn();
  const session = openPresenceSession(
    { cloudProjectId: 'p', mode: 'edit' },
    { beat, leave, visible: () => true },
  );
  await session.opened;
  expect(describePresence(session.peers(), Date.now())?.text).toBe('「甲」开着这个项目（5 分钟没有修改）');
  // Beats fail at 30, 60 and 90 s. The peers go only when more than 90 s have passed, so it takes
  // the beat at 120 s to clear them.
  await vi.advanceTimersByTimeAsync(90_000);
  expect(session.peers()).toEqual([peer]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(session.peers()).toEqual([]);

  beat.mockClear().mockResolvedValue('unsupported');
  await vi.advanceTimersByTimeAsync(120_000);
  session.close();
  // One 'unsupported' answer ends the timer, and a session that has stopped sends no leave on
  // closing.
  expect([beat.mock.calls.length, leave.mock.calls.length]).toEqual([1, 0]);
});

test('remote media wait while the project is read-only, and are fetched for as long as it takes', async () => {
  const save = vi.fn(async () => false);
  let isReadonly = true;
  const stop = startRemoteMediaSync({
    nodes: () => [node('a', { image: 'https://example.com/a.png' })],
    isReadonly: () => isReadonly,
    save,
  });
  await vi.advanceTimersByTimeAsync(2000);
  expect(save).not.toHaveBeenCalled();
  isReadonly = false;
  await vi.advanceTimersByTimeAsync(3 * 3_600_000);
  save.mockClear();
  // By now the delays have grown from 15 s to their last step of 15 minutes, so this span holds
  // exactly one attempt.
  await vi.advanceTimersByTimeAsync(900_000);
  expect(save).toHaveBeenCalledOnce();
  stop();
});
