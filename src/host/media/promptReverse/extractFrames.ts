import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ReverseFrame } from '@/common/bridge/promptReverseApi';
import { errorMessage } from '@/common/errors';
import { type Ffmpeg, localInput } from '../ffmpeg';

const batchLimitMs = 180_000;
const singleLimitMs = 60_000;

/** A film is decoded from its beginning up to here sooner than another place in it is found. */
const seekFromMs = 60_000;
/** Times that lie further apart are found one by one. */
const longestBatchMs = 600_000;

/** Where the last picture is looked for when a time lies behind it. */
const lookBackMs = [0, 5000, 60_000, Number.POSITIVE_INFINITY];

interface FramePlan {
  source: string;
  frames: readonly ReverseFrame[];
  /** Where the film is opened. */
  fromMs: number;
  /** Of the picture's width. */
  scaleMax: number;
}

const seconds = (ms: number) => (ms / 1000).toFixed(3);

/** Takes the first picture from each time on; behind the film's end that is its last one. */
function buildFrameArgs({ source, frames, fromMs, scaleMax }: FramePlan): string[] {
  const latest = Math.max(...frames.map(({ tsMs }) => tsMs));
  // Pixels that aren't square are stretched, as players do.
  const scale = `min(1\\,${scaleMax}/(iw*sar))`;
  const samples = frames.map((_, index) => `[sample${index}]`).join('');
  const graph = [
    `[0:V:0]tpad=stop_mode=clone:stop_duration=${seconds(latest - fromMs + 1000)},split=${frames.length}${samples}`,
    ...frames.map(
      ({ tsMs }, index) =>
        `[sample${index}]trim=start=${seconds(tsMs - fromMs)},trim=end_frame=1,` +
        `scale=w=iw*sar*${scale}:h=ih*${scale},setsar=1,setpts=PTS-STARTPTS[frame${index}]`,
    ),
  ];
  const outputs = frames.flatMap(({ path }, index) => [
    ...['-map', `[frame${index}]`, '-frames:v', '1', '-q:v', '2', '-threads:v', '1'],
    ...['-update', '1', '-f', 'image2', '-y', `file:${path}`],
  ]);
  return [
    ...(fromMs > 0 ? ['-ss', seconds(fromMs)] : []),
    ...[...localInput(source), '-filter_complex_threads', '1', '-filter_complex', graph.join(';')],
    ...outputs,
  ];
}

const isWritten = (path: string) =>
  stat(path).then(
    ({ size }) => size > 0,
    () => false,
  );

interface FrameJob {
  ffmpeg: Ffmpeg;
  source: string;
  folder: string;
  signal: AbortSignal;
}

async function extractTogether({ ffmpeg, source }: FrameJob, frames: ReverseFrame[], scaleMax: number) {
  const times = frames.map(({ tsMs }) => tsMs);
  const first = Math.min(...times);
  if (Math.max(...times) - first > longestBatchMs) return false;
  const fromMs = first >= seekFromMs ? first : 0;
  await ffmpeg.run(buildFrameArgs({ source, frames, fromMs, scaleMax }), { timeoutMs: batchLimitMs });
  const written = await Promise.all(frames.map(({ path }) => isWritten(path)));
  return written.every(Boolean);
}

async function extractOne({ ffmpeg, source }: FrameJob, frame: ReverseFrame, scaleMax: number) {
  for (const back of lookBackMs) {
    const fromMs = Math.max(0, frame.tsMs - back);
    await ffmpeg
      .run(buildFrameArgs({ source, frames: [frame], fromMs, scaleMax }), { timeoutMs: singleLimitMs })
      .catch(error => {
        throw new Error(`抽帧失败（${frame.tsMs}ms）：${errorMessage(error).trim().slice(-400)}`);
      });
    if (await isWritten(frame.path)) return;
    if (fromMs === 0) break;
  }
  throw new Error(`抽帧失败（${frame.tsMs}ms）：没有画面`);
}

/** Writes the film's pictures at these times into the job's folder. */
export async function extractFrames(
  job: FrameJob,
  { timestampsMs, scaleMax }: { timestampsMs: readonly number[]; scaleMax?: number },
  report: (done: number, total: number) => void,
): Promise<ReverseFrame[]> {
  const times = Array.isArray(timestampsMs)
    ? timestampsMs.filter(time => Number.isSafeInteger(time) && time >= 0)
    : [];
  if (times.length === 0) throw new Error('没有可抽取的时间点');
  const width = Number.isFinite(scaleMax) && Number(scaleMax) >= 1 ? Math.trunc(Number(scaleMax)) : 1280;
  const folder = join(job.folder, 'frames');
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  const frames = times.map((tsMs, index) => ({
    tsMs,
    path: join(folder, `frame_${String(index + 1).padStart(2, '0')}.jpg`),
  }));

  const isDone = await extractTogether(job, frames, width).catch(() => false);
  job.signal.throwIfAborted();
  if (isDone) report(frames.length, frames.length);
  else {
    for (const [index, frame] of frames.entries()) {
      await extractOne(job, frame, width);
      report(index + 1, frames.length);
    }
  }
  return frames;
}
