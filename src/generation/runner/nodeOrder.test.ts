import '@tests/builders/runPage';
import { expect, onTestFinished, test, vi } from 'vitest';
import { credentialNames } from '@/common/settings';
import { saveCredential } from '@/platform/credentials';
import { collectTask } from '../families/collectTask';
import { accessForTask } from './modelAccess';
import { nodeOrder, withKeyMark } from './nodeOrder';

vi.mock('../families/collectTask', () => ({ collectTask: vi.fn() }));

test('a task that one own key has paid for is brought by another one of the account; any other says what it waits for', async () => {
  await saveCredential(credentialNames.volcengineKey, 'key-of-one-account');
  const task = withKeyMark({
    taskId: 't',
    pollType: 'tavrel-video',
    taskType: null,
    model: 'volcengine-seedance',
    apiEndpoint: '',
    provider: 'volcengine',
    mode: 'VIDEO',
  });
  expect(accessForTask(task).apiKey).toBe('key-of-one-account');
  expect(JSON.stringify(task)).not.toContain('key-of');
  await saveCredential(credentialNames.volcengineKey, 'key-of-another');
  const collect = () => nodeOrder('', () => {}).collect?.(task, accessForTask(task) as never);
  const film = { media: { mediaUrl: 'https://film', mediaType: 'video' as const } };
  vi.mocked(collectTask).mockResolvedValueOnce(film);
  await expect(collect()).resolves.toBe(film);
  vi.mocked(collectTask).mockRejectedValueOnce(Object.assign(new Error('task not found'), { status: 404 }));
  await expect(collect()).rejects.toThrow('另一个 API Key');
  // The service doesn't know it, and the poll goes on.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.mocked(collectTask).mockReturnValueOnce(new Promise(() => {}));
  const [answer] = await Promise.allSettled([collect(), vi.advanceTimersByTimeAsync(3 * 60_000)]);
  expect(String(answer.status === 'rejected' && answer.reason)).toContain('另一个 API Key');
});
