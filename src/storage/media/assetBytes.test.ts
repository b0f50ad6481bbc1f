/*
 * Checks under fake timers that reading a web address ends in an error when the host fails and the
 * site stays silent.
 */
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test, vi } from 'vitest';
import { readAddressBlob, UnreachableMediaError } from './assetBytes';

test('a site that never answers is given up after a minute', async () => {
  onTestFinished(enterDesktop({ proxyFetch: async () => ({ success: false }) as never }).leave);
  vi.useFakeTimers();
  vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {}));
  // The catch is attached before the clock moves, or the rejection would count as unhandled.
  const reading = readAddressBlob('https://cdn.example/silent.png', 'image/png').catch(error => error);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await reading).toBeInstanceOf(UnreachableMediaError);
  vi.useRealTimers();
  vi.restoreAllMocks();
});
