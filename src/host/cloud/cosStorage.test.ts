import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from 'vitest';
import { wait } from '@/common/async';
import { createObjectStorageOpener } from './cosStorage';

const bytes = Buffer.alloc(24 * 1024 * 1024);

async function upload(server: Server): Promise<void> {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const open = createObjectStorageOpener({
    installation: { objectStorage: `http://127.0.0.1:${(server.address() as AddressInfo).port}` },
    adminApi: { now: () => 0 },
    idleMs: 200,
  });
  const credentials = { tmpSecretId: 'id', tmpSecretKey: 'key', sessionToken: 'token' };
  const objects = await open({ bucket: 'practice-1', region: 'ap-practice', credentials });
  await objects.put('film.mp4', { body: bytes, size: bytes.length, type: 'video/mp4' });
}

test('an upload may take longer than it may stand still', async () => {
  let received = 0;
  const slow = createServer(async (request, response) => {
    for await (const piece of request) {
      received += piece.length;
      await wait(2);
    }
    response.end();
  });
  await upload(slow);
  expect(received).toBe(bytes.length);
  slow.close();
});

test('an upload whose pieces aren’t taken any more fails by itself', async () => {
  const silent = createServer(() => {});
  await expect(upload(silent)).rejects.toThrow('ETIMEDOUT');
  silent.closeAllConnections();
  silent.close();
});
