/**
 * The four lip-synced pieces of a film of 3 minutes lie on the disk. The built studio joins them under the voice and
 * composes the film, against ffmpeg doing both in one pass; and the peak memory of page and host, against a film of 30 s.
 */

import { execFile } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { logIn } from '@tests/journeys/steps';
import { toAssetUrl } from '@/common/assetUrl';
import type { KouboComposeRequest } from '@/common/bridge/kouboApi';
import type { MergeClip, MergeRequest } from '@/common/bridge/mediaOpsApi';
import { buildAssSubtitles } from '@/host/media/koubo/assSubtitles';
import { printVerdict } from './measure';
import { memoryOf, peakDuring } from './memory';
import { startStudio } from './studio';

const { folder, sandbox, host, browser, stop } = await startStudio();
const run = promisify(execFile);
/**
 * Arguments are parted at each space without a shell, so the filter graph further down must be
 * written without spaces.
 */
const ffmpeg = (line: string) => run('ffmpeg', ['-v', 'error', '-y', ...line.split(' ')], { cwd: folder });
const addressOf = (name: string) => toAssetUrl(join(folder, name));

const pieceSeconds = 45;
const pieces = 4;
const whole = pieces * pieceSeconds;

async function makeMedia() {
  // Neither source has an end of its own; `-t` below sets the length.
  const film = '-f lavfi -i testsrc2=s=360x640:r=25,noise=alls=6:allf=t -f lavfi -i sine=r=44100';
  const encoder = '-c:v libx264 -preset veryfast -pix_fmt yuv420p -c:a aac';
  // As the lip-sync leaves them: a little longer than their part of the voice.
  await ffmpeg(`${film} -t ${pieceSeconds + 0.08} ${encoder} piece.mp4`);
  await ffmpeg(`-f lavfi -i sine=r=44100:d=${whole} voice.wav`);
  await ffmpeg('-f lavfi -i color=red:s=400x300:d=0.04 -frames:v 1 logo.png');
}

function describeFilm(seconds: number): Omit<KouboComposeRequest, 'videoPath' | 'rootPath'> {
  return {
    nodeId: 'bench',
    trimStart: 0,
    trimEnd: 0,
    audioSec: seconds,
    subtitles: Array.from({ length: seconds / 3 }, (_, at) => ({
      start: at * 3,
      end: at * 3 + 3,
      text: `第 ${at + 1} 句：海风吹过清晨的港口，渔船正在归来`,
    })),
    subtitleStyleId: 'standard',
    overlays: [
      {
        filePath: addressOf('logo.png'),
        isImage: true,
        start: 2,
        end: seconds - 2,
        x: '8%',
        y: '8%',
        width: '32%',
        height: 'auto',
        opacity: 1,
      },
    ],
    outputWidth: 360,
    outputHeight: 640,
  };
}

try {
  await makeMedia();
  const page = await browser.newPage();
  // Zero switches off Playwright's time limits.
  page.setDefaultTimeout(0);
  await page.goto(await host.address());
  await logIn({ page, sandbox });

  const rootPath = join(folder, 'films');
  await mkdir(rootPath);
  await page.evaluate(path => DesktopBridge?.setStorageConfig?.({ rootPath: path }), rootPath);

  async function merge(request: Omit<MergeRequest, 'output'>): Promise<string> {
    const answer = await page.evaluate(request => DesktopBridge?.mergeVideos?.(request), {
      ...request,
      output: { rootPath, filename: `merged-${Date.now()}.mp4` },
    });
    // A bridge that is not there gives no answer and ends here as well. The path becomes an asset
    // address, so one merge's result can be a clip of the next.
    if (!answer?.path) throw new Error(answer?.error ?? 'nothing was merged');
    return toAssetUrl(answer.path);
  }
  // Both times are places in the whole film, not in the file: the fourth piece gets 135 and 180,
  // though `piece.mp4` lasts only 45.08 s.
  const cutPiece = (from: number, until: number) =>
    merge({ clips: [{ videoUrl: addressOf('piece.mp4'), from, until }] });

  /** Answers the time from the last piece's arrival to the finished film. The others were cut when they came. */
  async function finish(seconds: number): Promise<number> {
    const clips: MergeClip[] = [];
    let start = 0;
    for (let from = 0; from < seconds; from += pieceSeconds) {
      // Overwritten on each turn, so only the last piece's cut is timed: for 180 s the clock that
      // remains is the one started at `from` 135.
      start = performance.now();
      // A film of 30 s ends within its first piece, which is then cut at 30 and not at 45.
      const until = Math.min(seconds, from + pieceSeconds);
      clips.push({ videoUrl: await cutPiece(from, until), until, isCut: true });
    }
    // The pieces are joined under the voice first, because the composing below takes a single film
    // as its `videoPath`.
    const videoPath = await merge({ clips, sound: { audioUrl: addressOf('voice.wav') } });
    const answer = await page.evaluate(request => DesktopBridge?.composeKoubo?.(request), {
      ...describeFilm(seconds),
      videoPath,
      rootPath,
    });
    if (!answer?.success) throw new Error(answer?.error ?? 'nothing was composed');
    return performance.now() - start;
  }

  // Built by the host's own function from the same description, so that ffmpeg draws the same
  // subtitles.
  await writeFile(join(folder, 'sub.ass'), buildAssSubtitles(describeFilm(whole)));
  // `outpoint` drops the 0.08 s by which each piece is too long. Without it the picture would fall
  // behind the voice by that much at each join.
  await writeFile(join(folder, 'pieces.txt'), `file 'piece.mp4'\noutpoint ${pieceSeconds}\n`.repeat(pieces));

  async function finishByFfmpeg(): Promise<number> {
    const start = performance.now();
    // The logo's numbers follow from `describeFilm` at 360 × 640: 8 % is 28.8 and 51.2, so 29 and
    // 51; 32 % is 115.2, taken as the even 114. Its one frame is looped for 176 s and shifted by 2
    // s, so it lasts from 2 to 178.
    const graph = [
      '[0:v]scale=360:640,setsar=1[film]',
      '[2:v]scale=114:-2,format=rgba,loop=loop=-1:size=1,fps=25,trim=end=176,setpts=PTS-STARTPTS+2/TB[logo]',
      "[film][logo]overlay=29:51:format=auto:enable='between(t,2,178)'[both]",
      '[both]subtitles=sub.ass[picture]',
    ].join(';');
    const encoder = '-c:v libx264 -preset medium -crf 23 -pix_fmt yuv420p -c:a aac -movflags +faststart';
    // The inputs are numbered in this order: 0 the pieces, 1 the voice, 2 the logo. Only the voice
    // is mapped as sound, so the pieces' own is left out.
    await ffmpeg(
      `-f concat -i pieces.txt -i voice.wav -i logo.png -filter_complex ${graph} -map [picture] -map 1:a -t ${whole} ${encoder} reference.mp4`,
    );
    return performance.now() - start;
  }

  const memory = await memoryOf(browser, [host.pid]);
  // It also fills the caches and the profile for what is timed.
  const short = await peakDuring(memory, () => finish(30));
  // `peakDuring` answers only the memory, so the time of the same run is carried out through this
  // variable.
  let ours = 0;
  const long = await peakDuring(memory, async () => {
    ours = await finish(whole);
  });
  // Run after the memory has been measured, and not beside the studio, where both would compete
  // for the processor.
  const theirs = await finishByFfmpeg();
  printVerdict(
    `koubo: from the last lip-synced piece to the finished film of 3 minutes: ${(ours / theirs).toFixed(2)} × one pass of ffmpeg with the same filters (limit 1.5; ${ours.toFixed(0)} ms, ${theirs.toFixed(0)} ms)`,
    ours / theirs <= 1.5,
  );
  const [longMb, shortMb] = [long, short].map(bytes => Math.round(bytes / 2 ** 20));
  printVerdict(
    `koubo: peak memory of page and host meanwhile: ${(long / short).toFixed(2)} × that of a film of 30 s (limit 1.25; ${longMb} MB, ${shortMb} MB)`,
    long / short <= 1.25,
  );
} finally {
  await stop();
}
