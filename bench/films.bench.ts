/**
 * The last 20 seconds are cut out of a film of 2 GB in the built studio, from the page's wish to the finished file,
 * against ffmpeg doing the same; and the peak memory of page and host, against the same cut in a film of 20 MB.
 */

import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { logIn } from '@tests/journeys/steps';
import { toAssetUrl } from '@/common/assetUrl';
import { measureInTurns, printVerdict } from './measure';
import { memoryOf, peakDuring } from './memory';
import { startStudio } from './studio';

const { folder, sandbox, host, browser, stop } = await startStudio();
const run = promisify(execFile);
const ffmpeg = (line: string) => run('ffmpeg', ['-v', 'error', '-y', ...line.split(' ')], { cwd: folder });

const pieceSeconds = 20;
const pieces = 100;

async function makeFilms() {
  const picture = `-f lavfi -i testsrc2=s=1280x720:r=25:d=${pieceSeconds},noise=alls=20:allf=t`;
  const sound = `-f lavfi -i sine=r=48000:d=${pieceSeconds}`;
  const rate = '-b:v 8M -minrate 8M -maxrate 8M -bufsize 8M';
  await ffmpeg(
    `${picture} ${sound} -c:v libx264 -preset ultrafast ${rate} -pix_fmt yuv420p -c:a aac short.mp4`,
  );
  await ffmpeg(`-stream_loop ${pieces - 1} -i short.mp4 -c copy long.mp4`);
}

try {
  await makeFilms();
  const page = await browser.newPage();
  await page.goto(await host.address());
  await logIn({ page, sandbox });

  async function cut(name: string, startTime: number): Promise<number> {
    const start = performance.now();
    const answer = await page.evaluate(
      async ({ videoUrl, startTime, endTime, rootPath }) => {
        const output = { rootPath, filename: `cut-${Date.now()}.mp4` };
        return DesktopBridge?.trimVideo?.({ videoUrl, startTime, endTime, output });
      },
      {
        videoUrl: toAssetUrl(join(folder, name)),
        startTime,
        endTime: startTime + pieceSeconds,
        rootPath: join(folder, 'cuts'),
      },
    );
    if (!answer?.success) throw new Error(answer?.error ?? 'nothing was cut');
    return performance.now() - start;
  }

  const lastStart = (pieces - 1) * pieceSeconds;

  async function cutByFfmpeg(): Promise<number> {
    const start = performance.now();
    const encoder = '-c:v libx264 -preset veryfast -crf 18 -pix_fmt yuv420p -c:a aac -movflags +faststart';
    await ffmpeg(`-ss ${lastStart} -i long.mp4 -t ${pieceSeconds} ${encoder} reference.mp4`);
    return performance.now() - start;
  }

  const { ours, theirs, ratio } = await measureInTurns(() => cut('long.mp4', lastStart), cutByFfmpeg, 3);
  printVerdict(
    `films: cutting the last ${pieceSeconds} s out of 2 GB: ${ratio.toFixed(2)} × ffmpeg (limit 1.25; ${ours.toFixed(0)} ms, ${theirs.toFixed(0)} ms)`,
    ratio <= 1.25,
  );

  const memory = await memoryOf(browser, [host.pid]);
  const short = await peakDuring(memory, () => cut('short.mp4', 0));
  const long = await peakDuring(memory, () => cut('long.mp4', lastStart));
  const [longMb, shortMb] = [long, short].map(bytes => Math.round(bytes / 2 ** 20));
  printVerdict(
    `films: peak memory of page and host while cutting: ${(long / short).toFixed(2)} × that of a film of 20 MB (limit 1.25; ${longMb} MB, ${shortMb} MB)`,
    long / short <= 1.25,
  );
} finally {
  await stop();
}
