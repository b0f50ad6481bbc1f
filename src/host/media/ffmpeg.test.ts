/*
 * Runs a real ffmpeg on generated sources, to check which lines reach a reader, which metadata an
 * output keeps, and what ends a run.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { getFfmpegPath } from '../companionPrograms';
import { createFfmpeg, localInput, outputAs } from './ffmpeg';

/**
 * 25 pictures a second for 100 seconds make 2500 pictures.
 */
const source = ['-f', 'lavfi', '-i', 'testsrc=s=16x16:r=25:d=100'];
const nowhere = ['-f', 'null', '-'];

test('a reader hears every line, however much ffmpeg has to say', async () => {
  const scores: string[] = [];
  const { run } = createFfmpeg(getFfmpegPath);
  // No score is below 0, so `select` passes every picture, and `metadata` prints a score line for
  // each to stdout: 2500 in all.
  await run([...source, '-vf', "select='gte(scene,0)',metadata=print:file=-", ...nowhere], {
    onLine: line => line.startsWith('lavfi.scene_score=') && scores.push(line),
  });
  expect(scores).toHaveLength(2500);
});

test('what is made of a film doesn’t tell where it was taken', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavrel-ffmpeg-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [film, sound] = [join(folder, 'film.mp4'), join(folder, 'sound.mp3')];
  const { run, describe } = createFfmpeg(getFfmpegPath);
  // The film is written without `outputAs`, so it keeps its place. Finding it there first proves
  // that the sound had something to lose.
  const place = ['-metadata', 'location=+30.2500+120.1600/'];
  await run(['-f', 'lavfi', '-i', 'sine=duration=1', ...place, film]);
  await run([...localInput(film), ...outputAs('mp3', sound)]);
  expect(await describe(film)).toContain('30.25');
  expect(await describe(sound)).not.toContain('30.25');
});

test('a run ends at its limit, when it falls silent, and with its owner', async () => {
  const owner = new AbortController();
  const { run } = createFfmpeg(getFfmpegPath, owner.signal);
  // `-re` reads at the source's own speed, so this run would last 100 seconds.
  const slow = ['-re', ...source, ...nowhere];
  await expect(run(slow, { timeoutMs: 300 })).rejects.toMatchObject({ name: 'RunTimeout' });

  const folder = mkdtempSync(join(tmpdir(), 'tavrel-ffmpeg-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const pipe = join(folder, 'pipe');
  // Nobody writes to the pipe, so ffmpeg waits without printing, and only the silence limit can
  // end it.
  execFileSync('mkfifo', [pipe]);
  const stuck = ['-f', 'rawvideo', '-s', '16x16', '-i', pipe, ...nowhere];
  await expect(run(stuck, { silenceMs: 300 })).rejects.toMatchObject({ name: 'RunTimeout' });

  const running = run(slow, { silenceMs: 10_000, onProgress: () => owner.abort(new Error('closed')) });
  await expect(running).rejects.toThrow('closed');
  // The owner has already aborted, so this run is refused before a process is started.
  await expect(run(slow)).rejects.toThrow('closed');
});
