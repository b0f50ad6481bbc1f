/*
 * Pushes twice through one client against a fake host, and compares the recorded steps and the
 * second answer. The second push shows what the client has remembered from the first.
 */
import { expect, test } from 'vitest';
import type { AdminApiRequest, AdminApiResult } from '@/common/bridge/adminApi';
import { createProjectStorageClient } from './storageClient';

function setUp({ canPrepare = true, isTooLarge = false }) {
  const steps: unknown[] = [];
  async function adminApi({ method, path, body }: AdminApiRequest): Promise<AdminApiResult> {
    const isPrepare = path.endsWith('/prepare');
    steps.push(isPrepare ? 'prepare' : { method, body });
    if (isPrepare && !canPrepare) return { success: false, httpStatus: 404, code: 'HTTP_404', error: '' };
    // Two envelopes, the host's around the site's. The commit gets the same data as the prepare
    // step, which is enough as the test looks only at `ok`.
    return { success: true, data: { success: true, data: { key: 'k', maxBytes: 9 } } };
  }
  const written = isTooLarge
    ? { success: false, code: 'PROJECT_BODY_TOO_LARGE' }
    : { success: true, size: 1 };
  const client = createProjectStorageClient('1', {
    adminApi,
    media: { cloudProjectWrite: async () => written } as never,
    identity: () => ({ apiId: '1', authToken: 'token', identitySource: 'key' }),
  });
  const push = () =>
    client.push('p', {
      json: new TextEncoder().encode('{"nodes":[]}'),
      baseRev: 3,
      name: '片',
      thumbnailHash: 'cover',
      hashes: ['cover', 'film'],
      beforeCommit: async key => steps.push(`noted ${key}`),
    });
  return { steps, push };
}

const version = { baseRev: 3, name: '片', thumbnailHash: 'cover' };
const whole = { method: 'PUT', body: { ...version, data: { nodes: [] } } };
/**
 * 'cover' is missing from `hashes` because it already travels as `thumbnailHash`.
 */
const inSteps = ['prepare', 'noted k', { method: 'POST', body: { ...version, key: 'k', hashes: ['film'] } }];

// Without a prepare step it is tried once, and both pushes send the whole body. A body that is too
// large ends each push before its key is noted or committed.
test.each([
  [{}, [...inSteps, ...inSteps], { ok: true }],
  [{ canPrepare: false }, ['prepare', whole, whole], { ok: true }],
  [{ isTooLarge: true }, ['prepare', 'prepare'], { ok: false, status: 413 }],
])('two pushes to a site with %j', async (site, expected, answer) => {
  const { steps, push } = setUp(site);
  await push();
  expect(await push()).toMatchObject(answer);
  expect(steps).toEqual(expected);
});
