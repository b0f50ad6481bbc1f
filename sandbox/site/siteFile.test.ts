/*
 * Runs sandboxes one after another on the same site file and checks over HTTP what outlives a
 * restart: a login session, and a film task ordered from the first sandbox. A file that can't be
 * parsed must lead to a fresh site without sessions, not to a failed start.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { startSandbox } from '../server';
import { practiceKey } from './state';

/**
 * Made once for both tests but removed after each; saving the site creates missing folders again.
 */
const folder = await mkdtemp(join(tmpdir(), 'tavrel-sandbox-'));
afterEach(() => rm(folder, { recursive: true, force: true }));

test('who is logged in still is after a restart, and a damaged file starts anew', async () => {
  const siteFile = join(folder, 'kept', 'site.json');
  const first = await startSandbox({ siteFile });
  const login = await fetch(`${first.address}/api/user/login`, {
    method: 'POST',
    body: JSON.stringify({ username: 'lianxi', password: 'lianxi123' }),
  });
  // Only the cookie's name and value go back to the server, without its attributes.
  const cookie = login.headers.get('set-cookie')?.split(';')[0] ?? '';
  await first.stop();

  const askSelf = async () => {
    const sandbox = await startSandbox({ siteFile });
    const answer = await fetch(`${sandbox.address}/api/user/self`, {
      headers: { cookie, 'new-api-user': '1001' },
    });
    await sandbox.stop();
    return answer.status;
  };
  expect(await askSelf()).toBe(200);
  // JSON that is cut off makes the parse throw, so the new state knows no session and the old
  // cookie gets 401. `askSelf` has stopped its sandbox by now.
  await writeFile(siteFile, '{"users":[');
  expect(await askSelf()).toBe(401);
});

test('a film that was ordered before a restart is delivered after it', async () => {
  const options = { siteFile: join(folder, 'site.json'), taskSeconds: 0.001 };
  const headers = { authorization: `Bearer ${practiceKey}`, 'content-type': 'application/json' };
  const path = '/ark/api/v3/contents/generations/tasks';
  const first = await startSandbox(options);
  const body = JSON.stringify({
    model: 'doubao-seedance-2-0-260128',
    content: [{ type: 'text', text: '海' }],
    watermark: false,
  });
  const { id } = await (await fetch(first.address + path, { method: 'POST', headers, body })).json();
  await first.stop();

  const second = await startSandbox(options);
  const answer = await (await fetch(`${second.address}${path}/${id}`, { headers })).json();
  await second.stop();
  expect(answer).toMatchObject({
    status: 'succeeded',
    content: { video_url: expect.stringContaining(second.address) },
  });
});
