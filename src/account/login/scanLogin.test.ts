/*
 * Drives `startScanLogin` with scripted poll answers under fake timers, and checks the states it
 * reports. It covers the claim, the tolerance for failed polls, the expiry and giving up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ScanLoginState, startScanLogin } from './scanLogin';

const user = { id: 7, username: 'anna' };
/**
 * Scene, QR text and nonce must all be filled, or the session would end in an error before the
 * first poll.
 */
const session = { success: true, scene: 's', qrUrl: 'weixin://s', nonce: 'n' } as const;

/**
 * Starts a session at once and hands back its spies, `stop` and the states seen so far.
 */
function start(statuses: unknown[]) {
  const seen: ScanLoginState[] = [];
  const parts = {
    auth: {
      wechatMPScanCreate: vi.fn(async () => session),
      wechatMPScanPoll: vi.fn(async () => {
        // Takes the answers in order and repeats the last one for as long as polls go on. This
        // uses up the caller's array.
        const status = statuses.length > 1 ? statuses.shift() : statuses[0];
        // A failure is an answer without success, not a rejected promise.
        return status === 'failure'
          ? { success: false as const, message: '' }
          : { success: true as const, status: status as 'pending' };
      }),
      wechatMPScanClaim: vi.fn(async () => ({ success: true as const, user, cookies: 'session=1' })),
    },
    storeLogin: vi.fn(async () => ({ success: true, message: '' })),
    onChange: (state: ScanLoginState) => seen.push(state),
    onSuccess: vi.fn(),
  };
  const stop = startScanLogin(parts);
  return { ...parts, stop, seen, last: () => seen.at(-1) };
}

// Must come before `start`, so that the poll interval and the expiry are fake timers.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('a confirmed scan is claimed once and logs in', async () => {
  const scan = start(['pending', 'scanned', 'confirmed']);
  // The first poll follows the creation directly, so a few milliseconds are enough for 'pending'.
  await vi.advanceTimersByTimeAsync(10);
  expect(scan.last()).toMatchObject({ status: 'pending', qrUrl: 'weixin://s' });
  // Reaches the second poll, due at 3000 ms.
  await vi.advanceTimersByTimeAsync(3000);
  expect(scan.last()?.status).toBe('scanned');
  // The third poll confirms at 6000 ms. The rest of the time would fit many more polls, so a
  // second claim would show up.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(scan.auth.wechatMPScanClaim).toHaveBeenCalledExactlyOnceWith('s', 'n');
  expect(scan.storeLogin).toHaveBeenCalledExactlyOnceWith(user, 'session=1');
  expect(scan.onSuccess).toHaveBeenCalledTimes(1);
});

// An answer resets the count of failures: two, then two more, stay below the limit of three. In
// the second row the third failure comes at 6 seconds.
test.each([
  [
    'two failed polls, then an answer',
    ['failure', 'failure', 'pending', 'failure', 'failure', 'pending'],
    'pending',
  ],
  ['three failed polls in a row', ['failure'], 'error'],
  ['a session that the site has ended', ['expired'], 'expired'],
])('%s', async (_, statuses, outcome) => {
  const scan = start(statuses);
  // Covers seven polls, at 0 to 18 seconds, which is more than the longest script has answers.
  await vi.advanceTimersByTimeAsync(20_000);
  expect(scan.last()?.status).toBe(outcome);
});

test('nobody scans: the code expires after five minutes, and the polls end', async () => {
  const scan = start(['pending']);
  // One millisecond past the limit of 300,000.
  await vi.advanceTimersByTimeAsync(300_001);
  expect(scan.last()?.status).toBe('expired');
  // The count is compared with itself after another minute, in which a live interval would have
  // polled 20 times.
  const polls = scan.auth.wechatMPScanPoll.mock.calls.length;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(scan.auth.wechatMPScanPoll).toHaveBeenCalledTimes(polls);
});

test('given up while it waits for an answer, it reports nothing more', async () => {
  const scan = start(['confirmed']);
  // Stops before the creation has answered, so no timer gets set and the initial 'loading' stays
  // the only state.
  scan.stop();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(scan.seen).toEqual([{ status: 'loading', qrUrl: '', message: '' }]);
  expect(scan.storeLogin).not.toHaveBeenCalled();
});
