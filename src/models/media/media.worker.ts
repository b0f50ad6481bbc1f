import { answerWorkerJobs } from '@/common/workerJob';
import { type MediaJob, type MediaJobInput, mediaJobs } from './mediaJobs';

interface Request {
  job: MediaJob;
  input: MediaJobInput<MediaJob>;
}

answerWorkerJobs<Request, unknown>(({ job, input }) => mediaJobs[job](input as never));
