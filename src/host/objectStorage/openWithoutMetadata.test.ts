import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { withoutMetadata } from '@/common/metadata/withoutMetadata';
import { openWithoutMetadata } from './openWithoutMetadata';

const folder = mkdtempSync(join(tmpdir(), 'tavrel-metadata-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** As it is sent by the host, and by a page: they are the same. */
async function sent(path: string): Promise<Buffer> {
  const { size, read } = await openWithoutMetadata(path);
  const body = read();
  const bytes = Buffer.isBuffer(body) ? body : await buffer(body);
  expect(bytes.length).toBe(size);
  expect(bytes.equals(await withoutMetadata(new Uint8Array(readFileSync(path))))).toBe(true);
  return bytes;
}

test.each(['jpeg', 'png', 'webp'] as const)(
  'a photo in %s keeps its look, and nothing else',
  async format => {
    const noise = { type: 'gaussian' as const, mean: 128, sigma: 40 };
    const photo = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red', noise } })
      .withIccProfile('p3')
      .withMetadata({ orientation: 6 })
      .withExifMerge({
        IFD0: { Make: 'Camera 王芳' },
        IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '30/1 15/1 0/1' },
      })
      .toFormat(format, { progressive: true } as object)
      .toBuffer();
    const path = join(folder, `photo.${format}`);
    writeFileSync(path, Buffer.concat([photo, Buffer.from('a further picture')]));

    const bytes = await sent(path);
    expect(bytes.toString('latin1')).not.toMatch(/Camera|a further picture/);
    const [before, after] = [await sharp(photo).metadata(), await sharp(bytes).metadata()];
    expect(after.icc).toEqual(before.icc);
    expect([before.orientation, after.orientation]).toEqual([6, 6]);
    expect(after.exif?.length ?? 0).toBeLessThan(40);
    expect(await sharp(bytes).raw().toBuffer()).toEqual(await sharp(photo).raw().toBuffer());
  },
);

/** The film is longer than one piece of a file that is read, with its fields behind the picture. */
test.each([
  ['film.mov', 'testsrc=size=320x240:rate=5:duration=2 -c:v mjpeg -q:v 1'],
  ['sound.mp3', 'sine=duration=2'],
])('%s keeps what it shows or plays, and loses the place where it was taken', async (name, made) => {
  const path = join(folder, name);
  const make = `-f lavfi -i ${made} -metadata location=+30.25+120.16/ -metadata make=Phone`;
  execFileSync('ffmpeg', [...make.split(' '), '-y', path], { stdio: 'ignore' });
  const clean = join(folder, `clean ${name}`);
  writeFileSync(clean, await sent(path));
  const probe = (file: string) =>
    execFileSync('ffprobe', ['-v', 'error', '-show_format', '-show_streams', file]).toString();
  expect(probe(path)).toContain('+30.25+120.16');
  expect(probe(clean)).not.toMatch(/30\.25|Phone/);
  const frames = (file: string) => execFileSync('ffmpeg', ['-v', 'error', '-i', file, '-f', 'framemd5', '-']);
  expect(frames(clean)).toEqual(frames(path));
});
