import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { openHostFiles } from '@tests/builders/hostFiles';
import { startService } from '@tests/builders/service';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { addLogSink } from '@/common/log';
import { runGeminiImageRequest } from './geminiImage';

const picture = await sharp({ create: { width: 600, height: 900, channels: 3, background: '#c40' } })
  .png()
  .toBuffer();
const key = 'AIzaPracticeKey-0123456789';

const request = (address: string, rootPath: string) => ({
  url: `${address}/v1beta/models/gemini-3:generateContent?key=${key}`,
  headers: { 'Content-Type': 'application/json' },
  body: '{}',
  rootPath,
  requestId: 'node-1',
});
const answerWith = (...parts: object[]) => ({
  candidates: [{ content: { parts: [{ text: 'hm' }] } }, { content: { parts } }],
});

test('the first image of the answer is stored, and a preview of it answered', async () => {
  const { root } = await openHostFiles();
  const data = `data:image/png;base64,${picture.toString('base64')}`;
  await using gateway = await startService(() => ({
    headers: { 'x-request-id': 'r1' },
    body: answerWith({ inlineData: { data: '' } }, { inlineData: { data, mimeType: 'image/png' } }),
  }));
  const answer = await runGeminiImageRequest(request(gateway.address, root));
  expect(answer).toMatchObject({ ok: true, kind: 'image', size: picture.length, mimeType: 'image/png' });
  if (!answer.ok || answer.kind !== 'image') return;
  expect(answer.filePath.endsWith(`${answer.hash}.png`)).toBe(true);
  expect(await readFile(answer.filePath)).toEqual(picture);
  expect(answer.headers).toMatchObject({ 'x-request-id': 'r1' });
  const preview = Buffer.from(answer.thumbnail?.split(',')[1] ?? '', 'base64');
  expect(await sharp(preview).metadata()).toMatchObject({ format: 'jpeg', height: 800 });
});

test.each([
  ['', { ok: true, kind: 'json', rawBody: '' }],
  [{ candidates: null }, { ok: true, kind: 'json', rawBody: '{"candidates":null}' }],
  ['<html>', { ok: false, statusCode: 200, errorText: '<html>', error: 'Gemini response parse failed' }],
])('an answer without an image goes to the page: %j', async (body, expected) => {
  const { root } = await openHostFiles();
  await using gateway = await startService(() => ({ body }));
  expect(await runGeminiImageRequest(request(gateway.address, root))).toMatchObject(expected);
});

test('a paid image that can’t be stored goes to the page', async () => {
  const { root } = await openHostFiles();
  const body = answerWith({ inlineData: { data: picture.toString('base64'), mimeType: 'image/png' } });
  await using gateway = await startService(() => ({ body }));
  const elsewhere = join(root, 'a file');
  await writeFile(elsewhere, '');
  const answer = await runGeminiImageRequest(request(gateway.address, elsewhere));
  expect(answer).toMatchObject({ ok: true, kind: 'json', rawBody: JSON.stringify(body) });
});

test('only a request that never arrived is sent again, and no log line shows its key', async () => {
  const lines: string[] = [];
  const stop = addLogSink((_, __, message) => lines.push(message));
  const { root } = await openHostFiles();
  await using gateway = await startService((_, index) =>
    index === 0 ? { status: 429, body: 'slow down' } : response => response.destroy(),
  );
  expect(await runGeminiImageRequest(request(gateway.address, root))).toEqual({
    ok: false,
    statusCode: 429,
    errorText: 'slow down',
  });
  expect(await runGeminiImageRequest(request(gateway.address, root))).toMatchObject({ undelivered: false });
  expect(gateway.requests).toHaveLength(2);

  const closed = await startService(() => undefined);
  await closed[Symbol.asyncDispose]();
  const refused = await runGeminiImageRequest(request(closed.address, root), 1);
  expect(refused).toMatchObject({
    ok: false,
    undelivered: true,
    error: expect.stringContaining('ECONNREFUSED'),
  });
  expect(lines.filter(line => line.includes('attempt='))).toHaveLength(4);
  expect(JSON.stringify([lines, refused])).not.toContain(key);
  stop();
});

test('nothing is sent without a place for the image', async () => {
  await using gateway = await startService(() => undefined);
  expect(await runGeminiImageRequest(request(gateway.address, ' '))).toMatchObject({ undelivered: true });
  expect(gateway.requests).toHaveLength(0);
});
