import '@tests/builders/runPage';
import { expect, test } from 'vitest';
import { credentialNames } from '@/common/settings';
import { hasTaskFailed } from '@/models/tasks/taskFailedError';
import { saveCredential } from '@/platform/credentials';
import { accessForTask } from './modelAccess';
import { nodeOrder, withKeyMark } from './nodeOrder';

test('a task that one own key has paid for waits while there is another one, and says so', async () => {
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
  const error: unknown = await nodeOrder('', () => {})
    .collect?.(task, accessForTask(task) as never)
    .catch(failure => failure);
  expect([String(error), hasTaskFailed(error)]).toEqual([expect.stringContaining('另一个密钥'), false]);
});
