import { afterEach, expect, test, vi } from 'vitest';
import { startTrial } from './trial';

afterEach(() => {
  vi.useRealTimers();
  process.exitCode = undefined;
});

test.each([
  { page: 'stays empty', quits: 1, exitCode: 1 },
  { page: 'draws', quits: 0, exitCode: undefined },
  { page: 'is closed at once', emptyCloses: 1, quits: 0, exitCode: undefined },
  { page: 'is closed at once, again', emptyCloses: 2, quits: 0, exitCode: 1 },
])('a new release whose page $page, on a full disk', ({ page, quits, exitCode, emptyCloses = 0 }) => {
  vi.useFakeTimers();
  const stops: (() => unknown)[] = [];
  const application = { onQuit: (stop: () => unknown) => stops.push(stop), quit: vi.fn() };
  const releases = {
    isOnTrial: () => true,
    endTrial: () => Promise.reject(new Error('ENOSPC')),
    noteEmptyClose: () => emptyCloses,
  };
  const onDrawn = startTrial({ releases, version: '2.0.0', hasWindow: true, application });
  if (page === 'draws') onDrawn();
  if (emptyCloses === 0) vi.runAllTimers();
  for (const stop of stops) stop();
  expect(application.quit).toHaveBeenCalledTimes(quits);
  expect(process.exitCode).toBe(exitCode);
});
