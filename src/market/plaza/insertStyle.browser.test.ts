/*
 * Runs the inserter against a real canvas document, with identity and network replaced. One case
 * shows what is kept off the canvas, the other that a failed report doesn't undo an insertion.
 */
import { expect, test, vi } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import { installCanvas } from '@/canvas/model/openHistory';
import { platformHost } from '@/platform/platformHost';
import { createStyleInserter } from './insertStyle';
import { callStyleApi } from './styleApi';

vi.mock('@/platform/identity', async original => ({
  ...(await original<object>()),
  readIdentity: () => ({ identitySource: '7', authToken: 'token', apiId: '7' }),
}));

test('a style can’t put a file of this machine onto the canvas', async () => {
  installCanvas();
  const style = { id: 1, name: '胶片', media_type: 'image', media_url: 'asset:///home/me/a.png' };
  await createStyleInserter()(style);
  expect(openDocument.nodes).toEqual([]);
});

test('a style stays on the canvas though the plaza refuses the report of its use', async () => {
  // The outer success means the call went through; the inner one is the plaza's own refusal.
  const asked = vi
    .spyOn(platformHost.http, 'adminApi')
    .mockResolvedValue({ success: true, data: { success: false, code: 'GONE' } });
  installCanvas();
  // The slash in the id has to arrive as `%2F`, or it would split the path.
  await createStyleInserter()({
    id: '../7',
    name: '胶片',
    media_type: 'video',
    media_url: 'https://example.com/a.mp4',
  });
  expect(openDocument.nodes).toMatchObject([
    { data: { video: 'https://example.com/a.mp4', originality: { channel: 'plaza' } } },
  ]);
  expect(asked.mock.calls).toMatchObject([[{ path: '/api/styles/..%2F7/use' }]]);
  // Called directly, the same answer does reject, which shows that the inserter itself swallows
  // the error.
  await expect(callStyleApi('GET', '/api/styles')).rejects.toMatchObject({
    message: '请求失败（GONE）',
    code: 'GONE',
  });
});
