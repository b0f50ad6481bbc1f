/*
 * Adapts panorama pictures in a worker, away from the page.
 */
import { answerWorkerJobs } from '@/common/workerJob';
import { adaptPanoramaImage } from './adaptPanorama';

answerWorkerJobs<Blob, Blob | undefined>(async picture => ({ result: await adaptPanoramaImage(picture) }));
