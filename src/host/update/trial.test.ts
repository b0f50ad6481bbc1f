import { afterEach, expect, test, vi } from 'vitest';
import { startTrial } from './trial';

afterEach(() => {
  vi.useRealTimers();
  process.exitCode = undefined;
});

test.each([
  { page: 'stays empty', quits: 1, exitCode: 1 },
  { page: 'draws', quits: 0, exitCode: undefined },
])('a new release whose page $page, on a full disk', ({ page, quits, exitCode }) => {
  vi.useFakeTimers();
  const stops: (() => unknown)[] = [];
  const application = { onQuit: (stop: () => unknown) => stops.push(stop), quit: vi.fn() };
  const releases = { isOnTrial: () => true, endTrial: () => Promise.reject(new Error('ENOSPC')) };
  const onDrawn = startTrial({ releases, version: '2.0.0', hasWindow: true, application });
  if (page === 'draws') onDrawn();
  vi.runAllTimers();
  for (const stop of stops) stop();
  expect(application.quit).toHaveBeenCalledTimes(quits);
  expect(process.exitCode).toBe(exitCode);
});
