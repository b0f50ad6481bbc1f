import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ReverseFrame } from '@/common/bridge/promptReverseApi';
import { errorMessage, failedAt } from '@/common/errors';
import { asJpeg, shownColours } from '../colours';
import { type Ffmpeg, localInput, RunTimeout } from '../ffmpeg';
import { positive } from '../jobFiles';

const runLimitMs = 180_000;
const defaultWidth = 1280;

/** Up to here a film is decoded from its beginning sooner than a place in it is found. */
const seekFromMs = 60_000;
/** Pictures that lie further apart than this are found one by one: what lies between isn't decoded. */
const longestTogetherMs = 120_000;
/** How many frames are found at once. Each opens the film for itself, which takes memory. */
const foundAtOnce = 4;

/** Where the last picture is looked for when a time lies behind it. */
const lookBackMs = [0, 5000, 60_000, Number.POSITIVE_INFINITY];

/** The film, opened at one of its times, and the pictures that are taken from there on. */
interface Opening {
  fromMs: number;
  frames: readonly ReverseFrame[];
}

interface Look {
  width: number;
  /** The filters for the film's colours. */
  colours: readonly string[];
}

const seconds = (ms: number) => (ms / 1000).toFixed(3);
const lastOf = (frames: readonly ReverseFrame[]) => Math.max(...frames.map(({ tsMs }) => tsMs));

/** Takes the first picture from each time on; behind the film's end that is its last one. */
function buildGraph({ fromMs, frames }: Opening, input: number, { width, colours }: Look): string {
  const latest = lastOf(frames);
  const samples = frames.map((_, index) => `[sample${input}_${index}]`);
  // Pixels that aren't square are stretched, as players do.
  const scale = `min(1\\,${width}/(iw*sar))`;
  return [
    `[${input}:V:0]tpad=stop_mode=clone:stop_duration=${seconds(latest - fromMs + 1000)},` +
      `split=${frames.length}${samples.join('')}`,
    ...frames.map(
      ({ tsMs }, index) =>
        `${samples[index]}trim=start=${seconds(tsMs - fromMs)},trim=end_frame=1,` +
        [
          ...colours,
          `scale=w=iw*sar*${scale}:h=ih*${scale}:${asJpeg}`,
          'setsar=1',
          'setpts=PTS-STARTPTS',
        ].join(',') +
        `[frame${input}_${index}]`,
    ),
  ].join(';');
}

function buildFrameArgs(source: string, openings: readonly Opening[], look: Look): string[] {
  return [
    ...openings.flatMap(({ fromMs, frames }) => [
      // With several threads a decoder runs far ahead of the one picture that is wanted.
      ...(frames.length === 1 ? ['-threads', '1'] : []),
      ...(fromMs > 0 ? ['-ss', seconds(fromMs)] : []),
      ...localInput(source),
    ]),
    ...['-filter_complex_threads', '1'],
    ...openings.flatMap((opening, input) => ['-filter_complex', buildGraph(opening, input, look)]),
    ...openings.flatMap(({ frames }, input) =>
      frames.flatMap(({ path }, index) => [
        ...['-map', `[frame${input}_${index}]`, '-frames:v', '1', '-q:v', '2', '-threads:v', '1'],
        ...['-update', '1', '-f', 'image2', '-y', `file:${path}`],
      ]),
    ),
  ];
}

/** How all pictures are had with the least decoding: the openings of each run. */
function planFrameRuns(frames: readonly ReverseFrame[]): Opening[][] {
  const times = frames.map(({ tsMs }) => tsMs);
  const first = Math.min(...times);
  if (Math.max(...times) - first <= longestTogetherMs)
    return [[{ fromMs: first >= seekFromMs ? first : 0, frames }]];
  const openings = frames.map(frame => ({ fromMs: frame.tsMs, frames: [frame] }));
  return Array.from({ length: Math.ceil(openings.length / foundAtOnce) }, (_, run) =>
    openings.slice(run * foundAtOnce, (run + 1) * foundAtOnce),
  );
}

const isMissing = ({ path }: ReverseFrame) =>
  stat(path).then(
    ({ size }) => size === 0,
    () => true,
  );

async function missingOf(frames: readonly ReverseFrame[]): Promise<ReverseFrame[]> {
  const missing = await Promise.all(frames.map(isMissing));
  return frames.filter((_, index) => missing[index]);
}

interface FrameJob {
  ffmpeg: Ffmpeg;
  source: string;
  folder: string;
  signal: AbortSignal;
}

async function extractOne({ ffmpeg, source }: FrameJob, frame: ReverseFrame, look: Look): Promise<void> {
  const failed = `抽帧失败（${frame.tsMs}ms）`;
  for (const back of lookBackMs) {
    const fromMs = Math.max(0, frame.tsMs - back);
    const args = buildFrameArgs(source, [{ fromMs, frames: [frame] }], look);
    await ffmpeg.run(args, { timeoutMs: runLimitMs }).catch(error => {
      throw failedAt(failed, errorMessage(error).trim().slice(-400));
    });
    if (!(await isMissing(frame))) return;
    if (fromMs === 0) break;
  }
  throw new Error(`${failed}没有画面`);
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
  const look = {
    width: Math.trunc(positive(scaleMax) ?? 0) || defaultWidth,
    colours: await shownColours(job.ffmpeg, job.source),
  };
  const folder = join(job.folder, 'frames');
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  const frames = times.map((tsMs, index) => ({
    tsMs,
    path: join(folder, `frame_${String(index + 1).padStart(2, '0')}.jpg`),
  }));

  let done = 0;
  const runs = planFrameRuns(frames);
  for (let openings = runs.shift(); openings; openings = runs.shift()) {
    const args = buildFrameArgs(job.source, openings, look);
    const wanted = openings.flatMap(opening => opening.frames);
    const isWhole = openings.every(({ fromMs }) => fromMs === 0);
    const timeoutMs = runLimitMs + (isWhole ? lastOf(wanted) / 3 : 0);
    const error = await job.ffmpeg.run(args, { timeoutMs }).catch(error => error);
    job.signal.throwIfAborted();
    if (error instanceof RunTimeout && !isWhole) {
      // Hardly any key frames: every opening decodes from far before its time. Once through all of it is sooner done.
      const rest = [...wanted, ...runs.splice(0).flatMap(run => run.flatMap(opening => opening.frames))];
      runs.push([{ fromMs: 0, frames: rest }]);
      continue;
    }
    const missing = await missingOf(wanted);
    done += wanted.length - missing.length;
    if (done > 0) report(done, frames.length);
    for (const frame of missing) {
      await extractOne(job, frame, look);
      report(++done, frames.length);
    }
  }
  return frames;
}
