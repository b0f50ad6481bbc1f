import { execFileSync } from 'node:child_process';
import { open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openStudio } from './studio';

const gigabyte = 1024 ** 3;

/** A film whose index lies behind five gigabytes, which take no room on the disk. */
async function makeFilm(path: string) {
  const source = ['-f', 'lavfi', '-i', 'testsrc=duration=60:size=640x360:rate=10'];
  execFileSync('ffmpeg', ['-v', 'error', ...source, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', path]);
  const bytes = await readFile(path);
  const indexStart = bytes.lastIndexOf('moov') - 4;
  const gap = Buffer.alloc(16);
  gap.writeUInt32BE(1, 0);
  gap.write('free', 4);
  gap.writeBigUInt64BE(BigInt(5 * gigabyte), 8);
  const file = await open(path, 'r+');
  await file.write(gap, 0, gap.length, indexStart);
  await file.write(bytes, indexStart, bytes.length - indexStart, indexStart + 5 * gigabyte);
  await file.close();
}

const memoryOf = (pid: number) => Number(execFileSync('ps', ['-o', 'rss=', '-p', String(pid)])) / 1024;

test('a film of five gigabytes plays and seeks, and the host needs no memory for it', async () => {
  const { folder, host, page } = await openStudio();
  const film = join(folder, 'film.mp4');
  await makeFilm(film);

  const before = memoryOf(host.pid);
  const places = await page.evaluate(async src => {
    const video = Object.assign(document.createElement('video'), { src, muted: true });
    document.body.append(video);
    await video.play();
    video.pause();
    const seen = [Math.round(video.duration)];
    for (const second of [50, 10, 30]) {
      const sought = new Promise(resolve => video.addEventListener('seeked', resolve, { once: true }));
      video.currentTime = second;
      await sought;
      seen.push(Math.floor(video.currentTime));
    }
    return seen;
  }, `asset://${film}`);
  expect(places).toEqual([60, 50, 10, 30]);
  expect(memoryOf(host.pid) - before).toBeLessThan(100);
});
