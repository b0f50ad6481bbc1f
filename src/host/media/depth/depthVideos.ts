/*
 * Turns a film into numbered PNG frames, hands them to a page one by one, takes back a grey
 * picture for each, and encodes these into an MP4 with the film's own sound. The calls go in the
 * order `prepare`, then `readFrame` and `writeFrame` for each frame, then `encode`; `cancel` may
 * end it. All share `current`, the one job allowed at a time, whose work folder holds the frames
 * until `close` removes it.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RequestOf } from '@/common/bridge/api';
import type { DepthHostProgress, DepthVideoInfo } from '@/common/bridge/depthVideoApi';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { Caller } from '../../channels';
import { createFfmpeg, type Ffmpeg, fastStart, localInput, outputAs, RunTimeout } from '../ffmpeg';
import { makeWorkFolder, outputPath, removeWorkFolder, writeInput, writeOutput } from '../jobFiles';
import type { MediaServices } from '../mediaJobs';
import { parseDepthProbe } from './probeFilm';

const log = createLog('depthVideo');

/** The long edge of the frames that the model sees. */
const longEdges: Record<string, number> = { fast: 392, balanced: 518 };
const silenceMs = 120_000;

/**
 * Holds what one film needs from `prepare` to `close`. The folder and source are empty strings
 * until `prepare` has found them.
 */
interface Job {
  id: string;
  folder: string;
  source: string;
  ffmpeg: Ffmpeg;
  /**
   * Set once the frames are on disk. Until then `jobOf` answers as if the job didn't exist.
   */
  info?: DepthVideoInfo;
  /** The film's frames wait for another try, until the page goes or another film begins. */
  hasFailed?: boolean;
  /**
   * Its signal goes to the job's ffmpeg. It is aborted when the page goes or `cancel` is called.
   */
  stop: AbortController;
  stopWatching(): void;
}

/**
 * Must agree with the `%06d` patterns that ffmpeg gets. Both count from 1, so the first is
 * `frame_000001`.
 */
const frameName = (index: number, extension: string) =>
  `frame_${String(index).padStart(6, '0')}.${extension}`;
/**
 * The yuv420p film that `encode` makes needs even sides. At least 2, so that a very narrow film
 * doesn't shrink to nothing.
 */
const even = (side: number) => Math.max(2, Math.round(side / 2) * 2);

/** A full disk and a machine that hangs must be told from a damaged film. */
function explain(error: unknown, text: string): Error {
  const message = errorMessage(error);
  if (error instanceof RunTimeout) return new Error('处理超时');
  if (/ENOSPC|EDQUOT|No space left|quota exceeded/i.test(message))
    return new Error('磁盘空间不足，请清理后重试');
  log.error(text, message.slice(-800));
  return new Error(text);
}

/**
 * Takes a film apart into frames for the page, and puts what it makes of them together again. One film at a time: a
 * minute has 1,800 frames.
 */
export function createDepthVideos({ storage, paths, getFfmpegPath }: MediaServices) {
  let current: Job | undefined;

  async function close(job: Job) {
    job.stopWatching();
    // A stopped job can be closed more than once, perhaps when another film has already begun,
    // which must keep its place. The place is freed before the folder is gone.
    if (current === job) current = undefined;
    await removeWorkFolder(job.folder);
  }

  function jobOf(id: unknown): Job & { info: DepthVideoInfo } {
    if (!current?.info || current.id !== id) throw new Error('任务不存在，请先准备');
    return current as Job & { info: DepthVideoInfo };
  }

  function checkIndex({ info }: { info: DepthVideoInfo }, index: unknown) {
    // Frames count from 1 up to and including `frameCount`. The index becomes part of a file name,
    // so nothing but a whole number may pass.
    if (!Number.isInteger(index) || Number(index) < 1 || Number(index) > info.frameCount)
      throw new Error('帧序号越界');
  }

  async function extract(job: Job, precision: string, report: (percent: number) => void) {
    const film = parseDepthProbe(await job.ffmpeg.describe(job.source));
    if (!film) throw new Error('无法读取视频画面');
    const longEdge = longEdges[precision] ?? longEdges.balanced ?? 518;
    const scale = longEdge / Math.max(film.width, film.height);
    // At `balanced`, a film of 1920x1080 gives 518:292, since 1080 × 518 / 1920 is 291.4 and goes
    // to the nearest even number. An unknown precision counts as `balanced`.
    const size = `${even(film.width * scale)}:${even(film.height * scale)}`;
    // Phones film at a rate that wanders: at a steady one the sound stays in time.
    const filter = `fps=fps=${film.fps}:start_time=0,scale=${size},setsar=1`;
    const frames = join(job.folder, 'src', 'frame_%06d.png');
    const made = ['-map', '0:v:0', '-vf', filter, '-compression_level', '1', ...outputAs('image2', frames)];
    await job.ffmpeg
      .run([...localInput(job.source), ...made], {
        silenceMs,
        onProgress: seconds => film.durationSeconds && report((seconds / film.durationSeconds) * 100),
      })
      .catch(error => {
        throw explain(error, '读取视频画面失败');
      });
    // Counted on disk, as the length and rate in the description only allow an estimate.
    // `checkIndex` and the progress of `encode` rest on this number.
    const names = await readdir(join(job.folder, 'src'));
    if (names.length === 0) throw new Error('没有读到任何画面');
    return { ...film, frameCount: names.length };
  }

  const reporter = (caller: Caller, jobId: string, stage: DepthHostProgress['stage']) => {
    // Starts below zero so that 0 is sent too. After that only a higher whole percentage goes out.
    let last = -1;
    return (value: number) => {
      const percent = Math.min(100, Math.round(value));
      if (percent <= last) return;
      last = percent;
      caller.push('depthVideo.onProgress', { jobId, stage, percent });
    };
  };

  return {
    async prepare(caller: Caller, request: RequestOf<'depthVideo.prepare'>) {
      const { jobId, sourcePath, videoData, precision } = request;
      if (!/^[\w-]{1,80}$/.test(String(jobId))) throw new Error('非法的任务 id');
      // A job whose encoding failed gives way to the new film; one that is still in work or
      // waiting for frames doesn't.
      if (current?.hasFailed) await close(current);
      if (current) throw new Error('已有深度视频正在生成，请稍候');
      if (typeof sourcePath !== 'string' || !sourcePath) throw new Error('缺少源视频路径');
      const stop = new AbortController();
      const job: Job = {
        id: jobId,
        folder: '',
        source: '',
        ffmpeg: createFfmpeg(getFfmpegPath, stop.signal),
        stop,
        stopWatching: () => {},
      };
      // Takes the place before the next await, so that a second call arriving meanwhile is
      // refused.
      current = job;
      try {
        const path = videoData ? undefined : await storage.resolveLocalMediaPath(sourcePath);
        job.folder = await makeWorkFolder({ jobsFolder: paths.jobs }, 'depth');
        // Answers instead of throwing, so that the page can call again with the film's bytes. The
        // job is closed first, or that call would be refused.
        if (!videoData && !path) {
          await close(job);
          return { success: false as const, needsBytes: true, error: '无法读取源视频' };
        }
        job.source = path ?? (await writeInput(join(job.folder, 'source'), videoData, '源视频内容为空'));
        job.stopWatching = caller.onGone(() => stop.abort(new Error('页面已关闭')));
        for (const name of ['src', 'depth']) await mkdir(join(job.folder, name));
        job.info = await extract(job, precision, reporter(caller, jobId, 'extract'));
        // A listener added to a signal that is already aborted is never called, so an earlier stop
        // has to be caught here.
        stop.signal.throwIfAborted();
        // From here on no running `prepare` cleans up after a stop, so the stop itself closes the
        // job.
        stop.signal.addEventListener('abort', () => void close(job));
        return { success: true as const, info: job.info };
      } catch (error) {
        await close(job);
        throw error;
      }
    },

    async readFrame({ jobId, index }: RequestOf<'depthVideo.readFrame'>) {
      const job = jobOf(jobId);
      checkIndex(job, index);
      return {
        success: true as const,
        data: await readFile(join(job.folder, 'src', frameName(index, 'png'))),
      };
    },

    async writeFrame({ jobId, index, width, height, pixels }: RequestOf<'depthVideo.writeFrame'>) {
      const job = jobOf(jobId);
      checkIndex(job, index);
      if (![width, height].every(side => Number.isInteger(side) && side > 0)) throw new Error('帧尺寸无效');
      // One byte for each pixel, row after row: 518 by 292 makes 151,256.
      if (!(pixels instanceof Uint8Array) || pixels.length !== width * height)
        throw new Error('深度帧像素长度与尺寸不符');
      // The head of a binary PGM: width, height and the greatest value. The pixels follow it
      // directly.
      const head = Buffer.from(`P5\n${width} ${height}\n255\n`);
      await writeFile(
        join(job.folder, 'depth', frameName(index, 'pgm')),
        Buffer.concat([head, pixels]),
      ).catch(error => {
        throw explain(error, `第 ${index} 帧写入失败`);
      });
      return { success: true as const };
    },

    async encode(caller: Caller, { jobId, rootPath }: RequestOf<'depthVideo.encode'>) {
      const job = jobOf(jobId);
      const { info } = job;
      // While a new try runs, `prepare` must refuse another film instead of removing these frames.
      job.hasFailed = false;
      try {
        const path = await outputPath(
          { ffmpeg: job.ffmpeg, storage, jobsFolder: paths.jobs },
          rootPath,
          'videos',
          `depth-${Date.now()}.mp4`,
        );
        const report = reporter(caller, jobId, 'encode');
        const frames = join(job.folder, 'depth', 'frame_%06d.pgm');
        // Brings the small depth pictures back to the size at which the film is shown.
        const scale = `scale=${even(info.width)}:${even(info.height)}:flags=lanczos,format=gray`;
        const sound = ['-map', '1:a:0', '-c:a', 'aac', '-b:a', '192k'];
        // A sound that begins late or ends early must not shorten the film.
        const fill = ['-af', 'aresample=async=1:first_pts=0,apad', '-shortest'];
        // The frames are input 0 and the source is input 1, which is there only when it has sound.
        // The rate is the one that `extract` used, so each frame returns to its own time.
        const args = [
          ...['-framerate', String(info.fps), '-i', `file:${frames}`],
          ...(info.hasAudio ? localInput(job.source) : []),
          ...['-map', '0:v:0', '-vf', scale, '-c:v', 'libx264', '-preset', 'fast', '-crf', '17'],
          ...['-pix_fmt', 'yuv420p', ...(info.hasAudio ? [...sound, ...fill] : []), ...fastStart],
        ];
        await writeOutput(path, part =>
          job.ffmpeg.run([...args, ...outputAs('mp4', part)], {
            silenceMs,
            // At 30 frames a second, 15 seconds of 1,800 frames are 450, or 25 percent.
            onProgress: seconds => report(((seconds * info.fps) / info.frameCount) * 100),
          }),
        ).catch(error => {
          throw explain(error, '合成视频失败');
        });
        await close(job);
        return { success: true as const, path };
      } catch (error) {
        // The folder stays, so `encode` can be called again with the same `jobId`.
        job.hasFailed = true;
        throw error;
      }
    },

    async cancel({ jobId }: RequestOf<'depthVideo.cancel'>) {
      // Kept in a variable because the abort below may clear `current` at once. An unknown id is
      // no error: there is nothing left to stop.
      const job = current;
      if (job && job.id === jobId) {
        job.stop.abort(new Error('cancelled'));
        await close(job);
      }
      return { success: true as const };
    },
  };
}
