import { writePsd } from 'ag-psd';
import { answerWorkerJobs } from '@/common/workerJob';
import type { PsdDocument } from './records';

answerWorkerJobs<PsdDocument, ArrayBuffer>(async psd => {
  const result = writePsd(psd);
  return { result, transfer: [result] };
});
