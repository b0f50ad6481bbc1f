import type { MediaJobAnswer } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import type { Caller } from '../channels';
import type { HostServices } from '../services';
import { createFfmpeg } from './ffmpeg';
import { JobFailure, type MediaTools } from './jobFiles';

export type MediaServices = Pick<HostServices, 'storage' | 'getFfmpegPath'> & { paths: { jobs: string } };

/** Makes a page's answers of a job. When the page closes, the job's programs end and its files go. */
type HandleByJob = <Request, Payload extends object>(
  job: (tools: MediaTools, request: Request, caller: Caller) => Promise<Payload>,
) => (caller: Caller, request: Request) => Promise<MediaJobAnswer<Payload>>;

export function createMediaJobs({ storage, paths, getFfmpegPath }: MediaServices): HandleByJob {
  return job => async (caller, request) => {
    const gone = new AbortController();
    const stopListening = caller.onGone(() => gone.abort(new Error('页面已关闭')));
    const ffmpeg = createFfmpeg(getFfmpegPath, gone.signal);
    try {
      return { success: true, ...(await job({ ffmpeg, storage, jobsFolder: paths.jobs }, request, caller)) };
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
