import { answerWorkerJobs } from '@/common/workerJob';
import { type PixelJob, pixelJobs } from './pixelJobs';

answerWorkerJobs<{ job: PixelJob; input: never }, unknown>(async ({ job, input }) => ({
  result: await pixelJobs[job](input),
}));
