import { createLimiter } from '@/common/async';
import { createLog } from '@/common/log';
import { runWorkerJob } from '@/common/workerJob';
import { type MediaJob, type MediaJobInput, type MediaJobResult, mediaJobs } from './mediaJobs';

const log = createLog('imageOutput');

/** A run may bring dozens of large pictures: a few at a time keep memory small and leave cores to the page. */
const inTurn = createLimiter(3);

const startWorker = () => new Worker(new URL('./media.worker.ts', import.meta.url), { type: 'module' });

/** Does a piece of work on a whole file without holding the page up. */
export function runMediaJob<Job extends MediaJob>(
  job: Job,
  input: MediaJobInput<Job>,
): Promise<MediaJobResult<Job>> {
  return inTurn(async () => {
    if (typeof Worker !== 'undefined') {
      try {
        return await runWorkerJob(startWorker, { job, input });
      } catch (error) {
        log.warn('Worker 出图失败，回退主线程:', job, error);
      }
    }
    return (await mediaJobs[job](input as never)).result as MediaJobResult<Job>;
  });
}
