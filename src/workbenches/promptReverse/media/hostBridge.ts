/*
 * Reads a film through the host's media program: its description, scene scores, pictures and
 * sound. Each of these steps waits in one queue under the job's id and checks for an abort when
 * its turn comes. Cancelling and cleaning up bypass the queue, so they take effect while a step is
 * still running. Failures of the host leave as PromptReverseErrors, except where a missing result
 * is an ordinary answer and null stands for it.
 */
import { createSerialQueue } from '@/common/async';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { errorMessage } from '@/common/errors';
import { loadImageElement } from '@/common/loadImageElement';
import { platformHost } from '@/platform/platformHost';
import { askMediaJob, explainMediaFailure, MediaJobError } from '@/storage/media/hostJobs';
import { checkCancelled, PromptReverseError, type ReverseErrorCode } from '../asking/reverseError';
import type { CreateMediaBridge } from './bridge';
import { parseProbe, unreadableFilm } from './parseProbe';
import { measureFilm } from './playerBridge';

/** Throws an error that begins with `text` and ends with advice, if there is any: "关键帧提取失败：磁盘空间不足，请清理后重试". */
const failAs = (code: ReverseErrorCode, text: string) => (error: unknown) => {
  // The host's own error text is preferred, and the message of the thrown error serves when there
  // is none.
  const advice = explainMediaFailure(
    (error instanceof MediaJobError && error.answer.error) || errorMessage(error),
  );
  throw new PromptReverseError(code, advice ? `${text}：${advice}` : `${text}。`, undefined, error);
};

async function measure(dataUrl: string) {
  const { naturalWidth: width, naturalHeight: height } = await loadImageElement(dataUrl);
  return { width, height };
}

/** Opens a film with the host's media program. */
export const createHostBridge: CreateMediaBridge = ({ videoUrl, jobId, signal }) => {
  const { process } = platformHost;
  const cancel = async () => void (await process.promptReverseCancel({ jobId }));
  const cancelQuietly = () => void cancel().catch(() => {});
  // A signal that is already aborted fires no further event, so listening to it would be useless;
  // checkCancelled stops the steps in that case.
  if (!signal.aborted) signal.addEventListener('abort', cancelQuietly, { once: true });

  const enqueue = createSerialQueue();
  /** Does one step after the other, since each extraction of frames removes those of the one before. */
  const step = <Result>(work: () => Promise<Result>): Promise<Result> =>
    enqueue(jobId, () => {
      // Checked when the turn comes and not when the step is requested, so an abort also stops the
      // steps still waiting.
      checkCancelled(signal);
      return work();
    });

  return {
    probe: () =>
      step(async () => {
        const { stderr } = await askMediaJob('promptReverseProbe', () => ({ jobId, videoUrl })).catch(
          failAs('MEDIA_READ_FAILED', '无法读取视频信息'),
        );
        const film = parseProbe(stderr);
        // The description may name no length, which parseProbe reports as 0. A player then
        // measures the film, and only if that finds none either does the step fail.
        const durationMs = film.durationMs || (await measureFilm(videoUrl)).durationMs;
        if (!durationMs) throw unreadableFilm();
        return { ...film, durationMs };
      }),

    sceneScoresOutput: () =>
      step(async () => {
        // Cuts are optional: a rejected call, a failed search or one that ran out of time gives
        // null, since partial scores would pass for complete ones. Only a cancelled search throws.
        const answer = await process.promptReverseSceneScores({ jobId }).catch(() => undefined);
        if (answer?.cancelled) throw new PromptReverseError('MEDIA_READ_FAILED', '切镜检测失败。');
        return answer?.success && !answer.timedOut ? answer.output : null;
      }),

    extractFrames: (timesMs, { scaleMax, onProgress }) =>
      step(async () => {
        // The host reports the progress of all jobs to each listener, hence the comparison of ids.
        // The listener goes as soon as the extraction ends, whether it succeeded or not.
        const stopListening = process.onPromptReverseProgress(progress => {
          if (progress.jobId === jobId) onProgress?.(progress.done, progress.total);
        });
        const request = { jobId, timestampsMs: timesMs, scaleMax };
        const { frames } = await askMediaJob('promptReverseExtractFrames', () => request)
          .catch(failAs('VIDEO_FRAME_EXTRACT_FAILED', '关键帧提取失败'))
          .finally(stopListening);
        // The pictures are read within the same step, because the next extraction would remove the
        // files behind these paths.
        const paths = frames.map(({ path }) => path);
        const reading = askMediaJob('promptReverseReadFrames', () => ({ jobId, paths }));
        return reading
          .then(({ dataUrls }) =>
            Promise.all(
              frames.map(async ({ tsMs }, index) => {
                const dataUrl = dataUrls[index] ?? '';
                return { index, tsMs, dataUrl, ...(await measure(dataUrl)) };
              }),
            ),
          )
          .catch(failAs('VIDEO_FRAME_EXTRACT_FAILED', '关键帧读取失败'));
      }),

    extractAudio: ({ maxBytes }) =>
      step(async () => {
        const sound = await askMediaJob('promptReverseExtractAudio', () => ({ jobId, maxBytes })).catch(
          error => {
            // A silent film arrives as a failed job too, but with noAudio in its answer, and is no
            // error for the caller.
            if (error instanceof MediaJobError && 'noAudio' in error.answer) return null;
            return failAs('MEDIA_READ_FAILED', '抽取音轨失败')(error);
          },
        );
        if (!sound) return null;
        if (sound.tooLarge) return { dataUrl: '', bytes: sound.size };
        const file = new Blob([sound.bytes as Uint8Array<ArrayBuffer>], { type: 'audio/wav' });
        return { dataUrl: await blobToDataUrl(file), bytes: file.size };
      }),

    cancel,
    async cleanup() {
      // After this an abort no longer sends a cancel for a job that has been cleaned up.
      signal.removeEventListener('abort', cancelQuietly);
      await process.promptReverseCleanup({ jobId });
    },
  };
};
