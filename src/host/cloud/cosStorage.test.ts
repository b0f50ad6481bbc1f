import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { wait } from '@/common/async';
import { createObjectStorageOpener } from './cosStorage';

test('an upload may take longer than it may stand still', async () => {
  const bytes = Buffer.alloc(24 * 1024 * 1024);
  let received = 0;
  const slow = createServer(async (request, response) => {
    for await (const piece of request) {
      received += piece.length;
      await wait(2);
    }
    response.end();
  });
  await new Promise<void>(resolve => slow.listen(0, '127.0.0.1', resolve));

  const open = createObjectStorageOpener({
    installation: { objectStorage: `http://127.0.0.1:${(slow.address() as AddressInfo).port}` },
    adminApi: { now: () => 0 },
    idleMs: 200,
  });
  const credentials = { tmpSecretId: 'id', tmpSecretKey: 'key', sessionToken: 'token' };
  const objects = await open({ bucket: 'practice-1', region: 'ap-practice', credentials });
  await objects.put('film.mp4', { body: bytes, size: bytes.length, type: 'video/mp4' });
  expect(received).toBe(bytes.length);
  slow.close();
});
