import type { MediaJobAnswer } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import type { Caller } from '../channels';
import type { HostServices } from '../services';
import { createFfmpeg } from './ffmpeg';
import { JobFailure, type MediaTools } from './jobFiles';

export type MediaServices = Pick<HostServices, 'storage' | 'getFfmpegPath'> & { paths: { jobs: string } };

/** Runs a job for a page and makes its answer. When the page closes, the job's programs end and its files go. */
export type RunMediaJob = <Payload extends object>(
  caller: Caller,
  job: (tools: MediaTools) => Promise<Payload>,
) => Promise<MediaJobAnswer<Payload>>;

export function createMediaJobs({ storage, paths, getFfmpegPath }: MediaServices): RunMediaJob {
  return async (caller, job) => {
    const gone = new AbortController();
    const stopListening = caller.onGone(() => gone.abort(new Error('页面已关闭')));
    const ffmpeg = createFfmpeg(getFfmpegPath, gone.signal);
    try {
      return { success: true, ...(await job({ ffmpeg, storage, jobsFolder: paths.jobs })) };
    } catch (error) {
      return {
        success: false,
        error: errorMessage(error),
        ...(error instanceof JobFailure && error.marks),
      } as MediaJobAnswer<never>;
    } finally {
      stopListening();
    }
  };
}
