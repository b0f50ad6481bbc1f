import { afterEach, expect, test, vi } from 'vitest';
import { codedError } from '@/common/errors';
import { createDownloadQueue } from './downloadQueue';

vi.mock('@/common/windowEvents');

afterEach(() => vi.useRealTimers());

test('a medium that the cloud gets later is fetched once it has it, but not for the next account', async () => {
  vi.useFakeTimers();
  const download = vi.fn().mockRejectedValue(codedError('MEDIA_NOT_IN_CLOUD', ''));
  const queue = createDownloadQueue(download);
  const arrived = vi.fn();
  queue.onMediaDownloaded(arrived);
  queue.queueMediaDownload('a');
  queue.queueMediaDownload('a');
  await vi.advanceTimersByTimeAsync(0);
  expect(queue.isMissingFromCloud('a')).toBe(true);
  download.mockResolvedValueOnce(true);
  await vi.runAllTimersAsync();
  expect([arrived.mock.calls, queue.isMissingFromCloud('a')]).toEqual([[['a']], false]);

  queue.queueMediaDownload('b');
  queue.queueMediaDownload('c');
  queue.dropMediaDownloads();
  await vi.runAllTimersAsync();
  expect(download.mock.calls.flat()).toEqual(['a', 'a', 'b']);
});
