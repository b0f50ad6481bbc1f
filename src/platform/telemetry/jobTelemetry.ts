import { LruMap } from '@/common/lruMap';
import { trackEvent } from './trackEvent';

/** A workbench's job gathers many tasks, which name its uid. It is told twice: when it starts, and when it ends. */

interface OpenJob {
  jobUid: string;
  startedAt: number;
}

/** By what the job is for: a node, or a batch. */
const openJobs = new LruMap<string, OpenJob>(500);

const entryOf = (jobUid: string) => [...openJobs].find(([, job]) => job.jobUid === jobUid);

/** The owner's open job, or a new one, whose start is then for the caller to tell. */
export function openTelemetryJob(ownerKey: string): { jobUid: string; isNew: boolean } {
  const open = openJobs.get(ownerKey);
  if (open) return { jobUid: open.jobUid, isNew: false };
  const jobUid = crypto.randomUUID();
  openJobs.set(ownerKey, { jobUid, startedAt: Date.now() });
  return { jobUid, isNew: true };
}

export const telemetryJobStartedAt = (jobUid: string): number | undefined => entryOf(jobUid)?.[1].startedAt;

export function emitJobStart(job: {
  featureKey: string;
  jobUid: string;
  entry: string;
  taskType?: string;
}): void {
  trackEvent('job.start', {
    feature_key: job.featureKey,
    job_uid: job.jobUid,
    entry: job.entry,
    task_type: job.taskType,
  });
}

/** Ends the job: its owner's next one is new. */
export function settleTelemetryJob(job: {
  featureKey: string;
  jobUid: string;
  status: 'success' | 'failed';
  startedAt: number;
  errorCode?: string;
}): void {
  trackEvent('job.settle', {
    feature_key: job.featureKey,
    value: Math.max(0, Date.now() - job.startedAt),
    job_uid: job.jobUid,
    status: job.status,
    error_code: job.errorCode,
  });
  const [ownerKey] = entryOf(job.jobUid) ?? [];
  if (ownerKey !== undefined) openJobs.delete(ownerKey);
}
