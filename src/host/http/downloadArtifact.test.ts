import { createHash, randomBytes } from 'node:crypto';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startService } from '@tests/builders/service';
import { expect, onTestFinished, test } from 'vitest';
import { ChecksumMismatchError, checkAddress, downloadArtifact } from './downloadArtifact';

const content = randomBytes(300_000);
const sha256 = createHash('sha256').update(content).digest('hex');

type Serve = (response: ServerResponse, from: number, index: number) => void;

/** Sends from the asked byte on, as a server of ranges does. */
const sendFrom = (response: ServerResponse, from: number, end = content.length) => {
  const range = { 'content-range': `bytes ${from}-${content.length - 1}/${content.length}` };
  response.writeHead(from ? 206 : 200, { 'content-length': content.length - from, ...(from && range) });
  response.write(content.subarray(from, end), () => end < content.length && response.destroy());
  if (end === content.length) response.end();
};

async function download(serve: Serve, more: { partial?: Uint8Array; signal?: AbortSignal } = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-download-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const destPath = join(folder, 'model.bin');
  if (more.partial) await writeFile(destPath, more.partial);
  const asked: (string | undefined)[] = [];
  await using service = await startService(({ headers }, index) => {
    asked.push(headers.range);
    return response => serve(response, Number(/\d+/.exec(headers.range ?? '')?.[0] ?? 0), index);
  });
  const received: number[] = [];
  const failure = await downloadArtifact({
    artifact: { url: service.address, sha256, sizeBytes: content.length },
    destPath,
    signal: more.signal ?? new AbortController().signal,
    onProgress: ({ receivedBytes }) => received.push(receivedBytes),
    backoffMs: [1, 1],
    idleTimeoutMs: 200,
  }).catch(error => error);
  const file = await readFile(destPath).catch(() => undefined);
  return { asked, failure, received, file, isWhole: file?.equals(content) ?? false };
}

test('a connection that breaks off or falls silent is taken up where it ended, however often', async () => {
  const { asked, isWhole, received } = await download((response, from, index) => {
    if (index < 3) return sendFrom(response, from, from + 50_000);
    if (index > 3) return sendFrom(response, from);
    response.writeHead(206, { 'content-range': `bytes ${from}-` }).write(content.subarray(from, from + 10));
  });
  expect(isWhole).toBe(true);
  // What had come in when the connection broke may not all have reached the disk.
  expect(asked[0]).toBeUndefined();
  for (const range of asked.slice(1)) expect(range).toMatch(/^bytes=[1-9]/);
  expect(received.at(-1)).toBe(content.length);
});

test('a server without ranges writes the file anew; one that goes on too long is left at the promised size', async () => {
  const { isWhole } = await download(
    response => response.writeHead(200).end(Buffer.concat([content, randomBytes(1e6)])),
    { partial: randomBytes(1000) },
  );
  expect(isWhole).toBe(true);
});

test('a file that is there needs no request; a damaged one is loaded once more, and only once', async () => {
  expect((await download(() => {}, { partial: content })).asked).toEqual([]);
  const damaged = await download(response => response.end(randomBytes(content.length)));
  expect(damaged).toMatchObject({ failure: expect.any(ChecksumMismatchError), file: undefined });
  expect(damaged.asked).toHaveLength(2);
});

test('failures that bring nothing end it, and a cancel does at once', async () => {
  const refused = await download(response => response.writeHead(404).end());
  expect([refused.failure.message, refused.asked.length]).toEqual(['HTTP 404: Not Found', 3]);
  const wrong = await download(
    response => response.writeHead(206, { 'content-range': 'bytes 7-9/10' }).end('abc'),
    { partial: content.subarray(0, 5) },
  );
  expect(wrong.failure.message).toBe('续传响应 Content-Range 与请求不符: bytes 7-9/10');

  const cancel = new AbortController();
  const cancelled = await download(
    (response, from) => {
      response.writeHead(200).write(content.subarray(from, 9), () => setTimeout(() => cancel.abort(), 20));
    },
    { signal: cancel.signal },
  );
  expect([cancelled.failure.name, cancelled.file?.length]).toEqual(['AbortError', 9]);
});

test('only secure addresses are asked', () => {
  expect(() => checkAddress(new URL('http://files.test/model.bin'))).toThrow('安全连接');
  expect(() => checkAddress(new URL('https://files.test/model.bin'))).not.toThrow();
});
