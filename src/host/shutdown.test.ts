/*
 * Runs the shutdown controller with real timers through work that resolves, rejects or never
 * settles. In each case the first request is held and the next passes, and quit follows later.
 */
import { expect, test, vi } from 'vitest';
import { createShutdownController } from './shutdown';

test.each([
  ['the work ends', () => Promise.resolve()],
  ['the work fails', () => Promise.reject(new Error('stuck'))],
  ['the time is up', () => new Promise(() => {})],
])('the first request waits until %s, the next passes at once', async (_, runShutdownWork) => {
  const markClosing = vi.fn();
  const quit = vi.fn();
  const { onBeforeQuit } = createShutdownController({ runShutdownWork, quit, markClosing, timeoutMs: 5 });
  expect(onBeforeQuit()).toBe(true);
  expect(onBeforeQuit()).toBe(false);
  // Even finished work quits only on a later turn, so nothing has been called yet.
  expect(quit).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce(), 10_000);
  expect(markClosing).toHaveBeenCalledWith(true);
});
