import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import * as promises from 'node:fs/promises';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { TextReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { UpdateEvent } from '@/common/bridge/updateApi';
import { codedError } from '@/common/errors';
import { type Feed, type FeedEntry, openFeed } from './feed';
import { openReleases } from './releases';
import { createUpdater } from './updater';

vi.mock('node:fs/promises', async load => ({ ...(await load<typeof promises>()) }));

const soundFiles = { 'app/package.json': '{"version":"2.0.0"}', 'app/dist/host/main.js': '0;' };

interface Served {
  files?: Record<string, string>;
  entry?: Partial<FeedEntry>;
  send?(response: ServerResponse, archive: Uint8Array): void;
  download?: Feed['download'];
}

async function downloadFrom({
  files = soundFiles,
  entry,
  send = (to, archive) => to.end(archive),
  download,
}: Served) {
  const zip = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false });
  for (const [name, text] of Object.entries(files)) await zip.add(name, new TextReader(text));
  const archive = await zip.close();
  const sha256 = createHash('sha256').update(archive).digest('hex');
  const latest = JSON.stringify({ version: '2.0.0', file: 'a.zip', size: archive.length, sha256, ...entry });
  const server = createServer(({ url }, response) =>
    url?.endsWith('.json') ? response.end(latest) : send(response, archive),
  ).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const userData = mkdtempSync(join(tmpdir(), 'tavrel-update-'));
  onTestFinished(() => {
    server.close();
    rmSync(userData, { recursive: true });
  });

  const events: UpdateEvent[] = [];
  const releases = openReleases(userData);
  const updater = createUpdater({
    releases,
    runningVersion: '1.0.0',
    send: event => events.push(event),
    updateLog() {},
  });
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const feed = openFeed(address, address, []);
  const retry = () => updater.download({ ...feed, ...(download && { download }) });
  await retry();
  const kept = existsSync(releases.folder) ? readdirSync(releases.folder) : [];
  return { last: events.at(-1), kept, downloaded: updater.downloaded(), releases, retry };
}

test('a sound release is unpacked, and runs only once it is pointed at', async () => {
  const { last, kept, releases } = await downloadFrom({});
  expect([last, kept]).toEqual([{ type: 'downloaded', version: '2.0.0' }, ['2.0.0']]);
  expect(releases.newerThan('1.0.0')).toBeUndefined();
  releases.pointAt('2.0.0', '1.0.0');
  expect([releases.newerThan('1.0.0'), releases.newerThan('2.1.0')]).toEqual(['2.0.0', undefined]);
  // What a power cut may leave would end at once, as if the user had closed it.
  writeFileSync(join(releases.folderOf('2.0.0'), 'app/dist/host/main.js'), '');
  expect(releases.newerThan('1.0.0')).toBeUndefined();
});

test.each<[string, Served, string]>([
  ['other bytes', { entry: { sha256: '0'.repeat(64) } }, '已损坏'],
  ['more bytes than promised', { entry: { size: 10 } }, '已损坏'],
  ['a missing archive', { send: to => to.writeHead(404).end() }, '未找到'],
  [
    'a redirect to plain http',
    { send: to => to.writeHead(302, { location: 'http://cdn.example/a' }).end() },
    'https',
  ],
  ['a version that is a path', { entry: { version: '../../x' } }, '无法识别'],
  ['another version inside', { entry: { version: '3.0.0' } }, '已损坏'],
  ['an entry above the folder', { files: { ...soundFiles, '../../stray': '' } }, '已损坏'],
  ['such an entry for Windows', { files: { ...soundFiles, 'a\\..\\..\\stray': '' } }, '已损坏'],
])('%s: an error, and nothing stays', async (_, served, words) => {
  expect(await downloadFrom(served)).toMatchObject({
    last: { type: 'error', message: expect.stringContaining(words) },
    kept: [],
    downloaded: undefined,
  });
});

test('a download that breaks off goes on from where it was', async () => {
  const sent: number[] = [];
  const { last, kept } = await downloadFrom({
    send(to, archive) {
      const start = Number(/\d+/.exec(to.req.headers.range ?? '')?.[0] ?? 0);
      const rest = archive.slice(start, start + 200);
      sent.push(start);
      const range = `bytes ${start}-${archive.length - 1}/${archive.length}`;
      to.writeHead(start ? 206 : 200, { 'content-length': archive.length - start, 'content-range': range });
      to.write(rest, () => (start + rest.length === archive.length ? to.end() : to.destroy()));
    },
  });
  expect([last, kept]).toEqual([{ type: 'downloaded', version: '2.0.0' }, ['2.0.0']]);
  expect(sent.slice(0, 2)).toEqual([0, 200]);
});

test('a release that a virus scanner holds costs no second download', async () => {
  let downloads = 0;
  vi.spyOn(promises, 'rename').mockRejectedValueOnce(codedError('EPERM', 'held'));
  const { last, retry, releases } = await downloadFrom({
    send(to, archive) {
      downloads++;
      to.end(archive);
    },
  });
  expect(last?.type).toBe('error');
  await retry();
  expect([releases.has('2.0.0'), readdirSync(releases.folder), downloads]).toEqual([true, ['2.0.0'], 1]);
});

test.each([
  ['ENOSPC', []],
  ['ECONNRESET', ['incoming']],
])('what has come in before %s leaves %j', async (code, left) => {
  const { last, kept } = await downloadFrom({
    async download(_, target) {
      writeFileSync(target, 'part');
      throw Object.assign(new Error(code), { code });
    },
  });
  expect([last?.type, kept]).toEqual(['error', left]);
});

test.each([
  ['http://cdn.example', 'https://admin.example'],
  ['https://cdn.example', 'http://admin.example'],
])('the feed %s, named by %s, is refused', (feed, namedBy) => {
  expect(() => openFeed(feed, namedBy)).toThrow('https');
});
