/*
 * Checks what `parseDepthProbe` reads from ffmpeg's description of a film, and how a set of model
 * files goes from a failed download to a ready one. The second test uses a real temporary folder
 * and a download that fails on its first call only.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createModelFileSet, isSetReady } from './modelFileSet';
import { parseDepthProbe } from './probeFilm';

const stream = (rest: string) =>
  `Duration: 00:01:02.50, start: 0\n Stream #0:0(und): Video: h264, yuv420p, ${rest}`;

// Pixels that aren't square widen the film: 1440 × 4/3 is 1920. A quarter turn swaps the sides,
// and a film without a rate counts as 30 a second.
test.each([
  ['1440x1080 [SAR 4:3 DAR 16:9], 25 fps', { width: 1920, height: 1080, fps: 25, hasAudio: false }],
  ['1920x1080, 29.97 fps\n rotation of -90.00 degrees', { width: 1080, height: 1920, fps: 29.97 }],
  ['640x360\n Stream #0:1: Audio: aac', { fps: 30, hasAudio: true, durationSeconds: 62.5 }],
])('a film of %s is seen as it is shown', (description, film) => {
  expect(parseDepthProbe(stream(description))).toMatchObject(film);
});

test('model files come once, replace older versions, and can be asked for again after a failure', async () => {
  const rootDir = await mkdtemp(join(tmpdir(), 'tavrel-models-'));
  onTestFinished(() => rm(rootDir, { recursive: true }));
  await mkdir(join(rootDir, 'old'));
  const download = vi.fn(async ({ destPath, onProgress }) => {
    onProgress({ receivedBytes: 5, totalBytes: 10 });
    if (download.mock.calls.length === 1) throw new Error('断了');
    await mkdir(dirname(destPath), { recursive: true });
    await writeFile(destPath, 'model');
  });
  const file = { path: 'a.onnx', url: 'https://a', sha256: '', sizeBytes: 10 };
  const options = { rootDir, version: 'new', files: [file], download };
  const set = createModelFileSet(options);
  // Two calls at once share one download, and neither rejects when it fails: the failure is found
  // in the status.
  await Promise.all([set.ensure(), set.ensure()]);
  expect([set.getStatus(), download.mock.calls.length]).toEqual([
    { state: 'failed', percent: 50, error: '断了' },
    1,
  ]);
  const second = set.ensure();
  // Read before any await, so `ensure` has to leave the failed state at once.
  expect(set.getStatus()).toEqual({ state: 'downloading', percent: 0 });
  await second;
  expect([set.getStatus(), isSetReady(options)]).toEqual([{ state: 'ready', percent: 100 }, true]);
  expect(existsSync(join(rootDir, 'old'))).toBe(false);
});
