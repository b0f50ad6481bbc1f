import { answerWorkerJobs } from '@/common/workerJob';
import { estimateBpm } from './estimateBpm';

export interface TempoRequest {
  samples: Float32Array;
  sampleRate: number;
}

answerWorkerJobs<TempoRequest, number | null>(async ({ samples, sampleRate }) => ({
  result: estimateBpm(samples, sampleRate),
}));
