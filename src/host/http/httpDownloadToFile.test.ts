import { randomBytes } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startService } from '@tests/builders/service';
import { expect, onTestFinished, test } from 'vitest';
import { sha256Hex } from '@/common/contentHash';
import { httpDownloadToFile } from './httpDownloadToFile';

const film = Buffer.concat([Buffer.alloc(4), randomBytes(300_000)]);
const otherFilm = Buffer.concat([Buffer.alloc(4), randomBytes(200_000)]);

test.each([
  ['is taken up where it ended', '"a"', '"a"', film],
  ['begins anew where the film has changed', '"a"', '"b"', otherFilm],
  ['begins anew where no version is named', undefined, undefined, film],
])('a film that breaks off %s', async (_, etag, etagNow, whole) => {
  await using service = await startService(({ headers }, index) => response => {
    const [from = 0] =
      headers['if-range'] === etagNow ? (headers.range?.match(/\d+/)?.map(Number) ?? []) : [];
    const range = { 'content-range': `bytes ${from}-${whole.length - 1}/${whole.length}` };
    if (index > 0) return response.writeHead(from ? 206 : 200, from ? range : {}).end(whole.subarray(from));
    response.writeHead(200, {
      ...(etag && { etag }),
      'content-length': film.length,
      'content-type': 'video/mp4',
    });
    response.write(film.subarray(0, 250_000), () => response.destroy());
  });
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-film-'));
  onTestFinished(() => rm(folder, { recursive: true }));

  const saved = await httpDownloadToFile(service.address, join(folder, 'film.mp4'));

  expect(saved).toEqual({ hash: await sha256Hex(whole), size: whole.length, mimeType: 'video/mp4' });
  expect((await readFile(join(folder, 'film.mp4'))).equals(whole)).toBe(true);
  expect(await readdir(folder)).toEqual(['film.mp4']);
  const [, second] = service.requests;
  expect([second?.headers['if-range'], second?.headers.range?.slice(0, 7)]).toEqual([
    etag,
    etag && expect.stringMatching(/bytes=[1-9]/),
  ]);
});
