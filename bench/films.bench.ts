/**
 * The last 20 seconds are cut out of a film of 2 GB in the built studio, from the click in the editor to the new node,
 * against ffmpeg doing the same; and the peak memory of page and host, against the same cut in a film of 20 MB.
 */

import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { node } from '@tests/builders/canvas';
import { button, logIn, nodeOnCanvas, openProjectWith, readDocument } from '@tests/journeys/steps';
import { toAssetUrl } from '@/common/assetUrl';
import { measureInTurns, printVerdict } from './measure';
import { memoryOf, peakDuring } from './memory';
import { startStudio } from './studio';

const { folder, sandbox, host, browser, stop } = await startStudio();
const run = promisify(execFile);
/**
 * The line is split at each space, so no argument may contain one. Paths are relative to the
 * studio's folder, and `-y` lets `reference.mp4` be written anew in each round.
 */
const ffmpeg = (line: string) => run('ffmpeg', ['-v', 'error', '-y', ...line.split(' ')], { cwd: folder });

const pieceSeconds = 20;
const pieces = 100;

async function makeFilms() {
  const picture = `-f lavfi -i testsrc2=s=1280x720:r=25:d=${pieceSeconds},noise=alls=20:allf=t`;
  const sound = `-f lavfi -i sine=r=48000:d=${pieceSeconds}`;
  // With the lowest and highest rate alike, the size is known beforehand: 8 Mbit/s × 20 s is 160
  // Mbit, about 20 MB for a piece and 2 GB for 100 of them.
  const rate = '-b:v 8M -minrate 8M -maxrate 8M -bufsize 8M';
  await ffmpeg(
    `${picture} ${sound} -c:v libx264 -preset ultrafast ${rate} -pix_fmt yuv420p -c:a aac short.mp4`,
  );
  // `-stream_loop` counts the repeats after the first pass, so 99 gives 100 pieces. Copying the
  // streams spares the encoding of 2,000 s.
  await ffmpeg(`-stream_loop ${pieces - 1} -i short.mp4 -c copy long.mp4`);
}

try {
  await makeFilms();
  const page = await browser.newPage();
  await page.goto(await host.address());
  await logIn({ page, sandbox });

  /** Selects all but the first frame of the last piece: a whole film is nothing to cut. */
  async function openEditor(name: string, lastStart: number) {
    const video = toAssetUrl(join(folder, name));
    await openProjectWith(
      { page, folder },
      { nodes: [node('film', { mode: 'VIDEO', video, status: 'success' })] },
    );
    await nodeOnCanvas({ page }, 'film').click();
    await button({ page }, '编辑视频（抽帧/切分）').click();
    const editor = page.getByRole('dialog', { name: '编辑视频' });
    await editor.locator('img').nth(7).waitFor();
    // One frame lasts 0.04 s at 25 frames a second: in the long film this is 1980.04, in the short
    // one 0.04.
    await editor.getByLabel('播放位置').fill(String(lastStart + 0.04));
    // The key below must not be pressed before the editor has left frame 0, or the selection would
    // start at the old position.
    await editor.getByText('第 0 帧').waitFor({ state: 'hidden' });
    await page.keyboard.press('i');
  }

  async function cut(): Promise<number> {
    // Counted anew at each call, since each earlier cut has already added a node.
    const { length } = (await readDocument({ page })).nodes;
    const start = performance.now();
    await button({ page }, '裁剪导出').click();
    await page.waitForFunction(before => (TavrelDeveloper?.document.nodes.length ?? 0) > before, length, {
      timeout: 300_000,
    });
    return performance.now() - start;
  }

  async function closeEditor() {
    await page.keyboard.press('Escape');
    // The next editor has a dialog of the same name, so this one must be gone before `openEditor`
    // looks for it.
    await page.getByRole('dialog', { name: '编辑视频' }).waitFor({ state: 'hidden' });
  }

  const lastStart = (pieces - 1) * pieceSeconds;

  async function cutByFfmpeg(): Promise<number> {
    const start = performance.now();
    const encoder = '-c:v libx264 -preset veryfast -crf 18 -pix_fmt yuv420p -c:a aac -movflags +faststart';
    // Standing before `-i`, `-ss` seeks in the input, so ffmpeg need not decode the 1,980 s before
    // the piece.
    await ffmpeg(`-ss ${lastStart} -i long.mp4 -t ${pieceSeconds} ${encoder} reference.mp4`);
    return performance.now() - start;
  }

  await openEditor('long.mp4', lastStart);
  const { ours, theirs, ratio } = await measureInTurns(cut, cutByFfmpeg, 3);
  printVerdict(
    `films: cutting the last ${pieceSeconds} s out of 2 GB: ${ratio.toFixed(2)} × ffmpeg (limit 1.25; ${ours.toFixed(0)} ms, ${theirs.toFixed(0)} ms)`,
    ratio <= 1.25,
  );

  const memory = await memoryOf(browser, [host.pid]);
  // The editor is still open on the long film from the timed rounds, so this must come before
  // `closeEditor`.
  const long = await peakDuring(memory, cut);
  await closeEditor();
  await openEditor('short.mp4', 0);
  const short = await peakDuring(memory, cut);
  const [longMb, shortMb] = [long, short].map(bytes => Math.round(bytes / 2 ** 20));
  printVerdict(
    `films: peak memory of page and host while cutting: ${(long / short).toFixed(2)} × that of a film of 20 MB (limit 1.25; ${longMb} MB, ${shortMb} MB)`,
    long / short <= 1.25,
  );
} finally {
  await stop();
}
