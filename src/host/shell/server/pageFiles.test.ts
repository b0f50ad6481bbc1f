import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { builtPages, createPageFiles } from './pageFiles';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-pages-'));
mkdirSync(join(folder, 'assets'));
writeFileSync(join(folder, 'index.html'), '<html><head><title>T</title>');
writeFileSync(join(folder, 'assets', 'job.js'), 'work()');
afterAll(() => rmSync(folder, { recursive: true }));

const serve = createPageFiles(builtPages(folder), { startup: 'startup()', worker: 'prepare();' });

async function get(path: string, headers: Record<string, string> = {}) {
  const answer = { status: 0, headers: {} as Record<string, unknown>, body: '' };
  const response = {
    writeHead: (status: number, given: object) => Object.assign(answer, { status, headers: given }),
    end: (body: unknown) => Object.assign(answer, { body: String(body) }),
  };
  await serve({ url: path, headers } as IncomingMessage, response as unknown as ServerResponse);
  return answer;
}

test('the host’s script runs before those of the page, and nobody else’s runs at all', async () => {
  const { body, headers } = await get('/');
  expect(body).toBe('<html><head><script src="/~startup.js"></script><title>T</title>');
  expect(headers['Content-Security-Policy']).toContain("script-src 'self'");
  expect((await get('/~startup.js')).body).toBe('startup()');
});

test('a worker is prepared before its own script runs, and keeps no place in the cache for it', async () => {
  const script = await get('/assets/job.js');
  expect(script).toMatchObject({
    body: 'work()',
    headers: { 'Cache-Control': expect.stringMatching('immutable') },
  });
  const worker = await get('/assets/job.js', { 'sec-fetch-dest': 'worker' });
  expect(worker).toMatchObject({ body: 'prepare();work()', headers: { 'Cache-Control': 'no-store' } });
});

test.each(['/../secret', '/%2e%2e/secret', '/..%2fsecret', '/%00', '/%', '/missing.js'])(
  '%s is not there',
  async path => {
    expect((await get(path)).status).toBe(404);
  },
);
