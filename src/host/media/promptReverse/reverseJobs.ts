/*
 * Keeps the films that are being taken apart, each as a job with its own folder, program runner
 * and stop signal. A probe opens the job and must succeed first; scores, frames and sound then
 * work on the source it found. Work is noted on the job, so closing can stop it, wait for it and
 * only then remove the folder. A job closes on request, when its page goes, when its probe fails
 * or when its id is probed again.
 */
import { mkdir, readFile, stat } from 'node:fs/promises';
import { join, relative, resolve } from 'node:path';
import type { RequestOf } from '@/common/bridge/api';
import type { ReverseSound } from '@/common/bridge/promptReverseApi';
import { errorMessage } from '@/common/errors';
import { readSeconds } from '@/common/mediaDescription';
import type { Caller } from '../../channels';
import {
  createFfmpeg,
  type Ffmpeg,
  fromStart,
  isNoAudioError,
  localInput,
  outputAs,
  RunTimeout,
} from '../ffmpeg';
import { inputFile, JobFailure, type MediaTools, positive, removeWorkFolder } from '../jobFiles';
import { extractFrames } from './extractFrames';

const probeLimitMs = 30_000;
const audioLimitMs = 300_000;

/** Every picture of the film is decoded for its scene scores. */
const sceneLimitMs = (filmSeconds = 0) => 120_000 + (filmSeconds * 1000) / 3;

interface Job {
  id: string;
  folder: string;
  /**
   * Empty until the probe has succeeded; until then other calls find no job.
   */
  source: string;
  seconds: number | undefined;
  ffmpeg: Ffmpeg;
  stop: AbortController;
  stopWatching(): void;
  /** Whatever runs for it. */
  work: Promise<unknown>;
}

/**
 * Gives a run that took too long a readable message and passes other errors on unchanged.
 */
const orTimeout = (message: string) => (error: unknown) => {
  throw error instanceof RunTimeout ? new Error(message) : error;
};

/** Takes films apart for those who describe them. Each job has a folder of its own, which ends with its page. */
export function createReverseJobs(getFfmpegPath: () => string) {
  const jobs = new Map<string, Job>();

  async function close(job: Job) {
    job.stopWatching();
    // After a new probe the id already belongs to the successor, which must stay.
    if (jobs.get(job.id) === job) jobs.delete(job.id);
    // The reason carries the mark by which the caller tells a cancellation from a failure.
    job.stop.abort(new JobFailure('已取消', { cancelled: true }));
    // A program that is about to end may still write.
    await job.work;
    await removeWorkFolder(job.folder);
  }

  /** Has a job's film worked on. */
  async function during<Result>(id: unknown, work: (job: Job) => Promise<Result>): Promise<Result> {
    const job = jobs.get(String(id));
    if (!job?.source) throw new Error('任务不存在，请先探测');
    const result = work(job);
    // Adds to the earlier work instead of replacing it, so that closing waits for calls that
    // overlap. It settles even if they fail; the caller gets the failure from the result itself.
    job.work = Promise.allSettled([job.work, result]);
    return result;
  }

  return {
    async probe(tools: MediaTools, request: RequestOf<'promptReverseProbe'>, caller: Caller) {
      const id = String(request.jobId);
      if (!/^[\w-]{1,80}$/.test(id)) throw new Error('非法的任务 id');
      const stop = new AbortController();
      const job: Job = {
        id,
        folder: join(tools.jobsFolder, 'prompt-reverse', id),
        source: '',
        seconds: undefined,
        ffmpeg: createFfmpeg(getFfmpegPath, stop.signal),
        stop,
        stopWatching: () => {},
        work: Promise.resolve(),
      };
      const former = jobs.get(id);
      // The new job takes the id before the former is closed. Both use the same folder, so the
      // former's must be gone before this one is made.
      jobs.set(id, job);
      if (former) await close(former);
      job.stopWatching = caller.onGone(() => void close(job));
      try {
        await mkdir(job.folder, { recursive: true });
        const source = await inputFile(tools, job.folder, request);
        const stderr = await job.ffmpeg.describe(source, probeLimitMs).catch(orTimeout('读取视频信息超时'));
        // From here on the job can be worked on.
        Object.assign(job, { source, seconds: readSeconds(stderr) });
        return { stderr };
      } catch (error) {
        // A failed probe leaves neither a job nor a folder.
        await close(job);
        throw error;
      }
    },

    sceneScores: (_: MediaTools, { jobId }: RequestOf<'promptReverseSceneScores'>) =>
      during(jobId, async ({ ffmpeg, folder, source, seconds }) => {
        // Scores below that are no cuts, and those of every picture of an hour would fill 6 MB.
        const filter = "select='gte(scene,0.01)',metadata=print:key=lavfi.scene_score:file=scenes.txt";
        const args = [...localInput(source), '-map', '0:V:0', '-vf', filter, '-f', 'null', '-'];
        try {
          // The filter names its file without a folder, so the program has to run in the job's
          // own. An hour of film gets 120 s and a third of its length, 22 minutes in all.
          await ffmpeg.run(args, { timeoutMs: sceneLimitMs(seconds), workingFolder: folder });
        } catch (error) {
          // Running out of time is an answer here, not an error: the caller gets no scores and a
          // mark.
          if (error instanceof RunTimeout) return { output: '', timedOut: true as const };
          throw error;
        }
        return { output: await readFile(join(folder, 'scenes.txt'), 'utf8') };
      }),

    extractFrames: (_: MediaTools, request: RequestOf<'promptReverseExtractFrames'>, caller: Caller) =>
      during(request.jobId, async ({ id, ffmpeg, folder, source, stop }) => ({
        frames: await extractFrames({ ffmpeg, folder, source, signal: stop.signal }, request, (done, total) =>
          caller.push('onPromptReverseProgress', { jobId: id, done, total }),
        ),
      })),

    readFrames: (_: MediaTools, { jobId, paths }: RequestOf<'promptReverseReadFrames'>) =>
      during(jobId, async ({ folder }) => {
        const files = [...paths].map(path => resolve(String(path)));
        // Judges the path as seen from the job's folder: 'frames/frame_01.jpg' passes, while an
        // empty path (the folder itself), one that starts with '..' and one on another drive
        // don't.
        const isOwn = (file: string) => /^(?!\.\.?([\\/]|$)|[\\/]|[a-z]:)./i.test(relative(folder, file));
        if (!files.every(isOwn)) throw new Error('帧路径越出任务目录');
        const pictures = await Promise.all(files.map(file => readFile(file, 'base64')));
        return { dataUrls: pictures.map(picture => `data:image/jpeg;base64,${picture}`) };
      }),

    extractAudio: (_: MediaTools, { jobId, maxBytes }: RequestOf<'promptReverseExtractAudio'>) =>
      during(jobId, async ({ ffmpeg, folder, source }): Promise<ReverseSound> => {
        const path = join(folder, 'audio.wav');
        const most = positive(maxBytes);
        // One channel of 16,000 samples with two bytes each makes 32,000 bytes a second.
        const speech = [...fromStart, '-ac', '1', '-ar', '16000', '-c:a', 'pcm_s16le'];
        // One byte more than allowed, so that a sound cut off here is still seen to be too large:
        // for 40,000 the limit is 40,001.
        const end = most ? ['-fs', String(Math.ceil(most) + 1)] : [];
        await ffmpeg
          .run([...localInput(source), '-map', '0:a:0', ...speech, ...end, ...outputAs('wav', path)], {
            timeoutMs: audioLimitMs,
          })
          .catch(orTimeout('抽取音轨超时'))
          .catch(error => {
            const text = errorMessage(error).trim();
            if (isNoAudioError(text)) throw new JobFailure('源视频没有音轨', { noAudio: true });
            // A cancellation must pass as it is, or its mark would be lost. Of other errors the
            // end of the text is kept.
            throw error instanceof JobFailure ? error : new Error(`抽取音轨失败：${text.slice(-400)}`);
          });
        const { size } = await stat(path);
        // A sound that is too large is cut short, so only its size is told and its bytes aren't
        // read.
        return most && size > most ? { path, tooLarge: true, size } : { path, bytes: await readFile(path) };
      }),

    async end({ jobId }: { jobId: string }): Promise<void> {
      const job = jobs.get(String(jobId));
      // An unknown id is no error, so ending a job twice does no harm.
      if (job) await close(job);
    },
  };
}
