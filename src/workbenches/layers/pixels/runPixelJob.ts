import { createLimiter } from '@/common/async';
import { runWorkerJob } from '@/common/workerJob';
import type { PixelJob, PixelJobs } from './pixelJobs';

/** Few jobs run at once, since each holds whole pictures as pixels. */
const inTurn = createLimiter(2);

const startWorker = () => new Worker(new URL('./pixelJobs.worker.ts', import.meta.url), { type: 'module' });

/** Runs a job on large pictures in a worker. Give it bitmaps, not drawings. */
export function runPixelJob<Job extends PixelJob>(
  job: Job,
  input: Parameters<PixelJobs[Job]>[0],
): Promise<Awaited<ReturnType<PixelJobs[Job]>>> {
  return inTurn(() => runWorkerJob(startWorker, { job, input }, { timeoutMs: 120_000 }));
}
