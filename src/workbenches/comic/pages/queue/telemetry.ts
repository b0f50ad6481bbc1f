import {
  emitJobStart,
  openTelemetryJob,
  settleTelemetryJob,
  telemetryJobStartedAt,
} from '@/platform/telemetry/jobTelemetry';
import { settleNodeTaskTelemetry, startTaskTelemetry } from '@/platform/telemetry/taskTelemetry';

const featureKey = 'studio.comic';
const entry = 'panel';

/** Tells of a batch and of each of its pages. */
export function createBatchTelemetry() {
  let jobUid: string | undefined;
  const taskKey = (pageId: string) => `${jobUid}:${pageId}`;
  return {
    start() {
      jobUid = openTelemetryJob(`comic-batch-${crypto.randomUUID()}`).jobUid;
      emitJobStart({ featureKey, jobUid, entry });
    },

    startPage(pageId: string, modelId: string) {
      const nodeId = taskKey(pageId);
      startTaskTelemetry({
        nodeId,
        featureKey,
        jobUid,
        entry,
        mode: 'IMAGE',
        modelId,
        provider: 'parlo',
        taskType: 'page',
      });
      return (isDrawn: boolean) =>
        settleNodeTaskTelemetry(
          nodeId,
          isDrawn ? { status: 'success' } : { status: 'failed', errorCode: 'PAGE_FAILED' },
        );
    },

    end({ done, failed }: { done: number; failed: number }) {
      if (!jobUid) return;
      const cancelled = done + failed === 0 && 'BATCH_CANCELLED';
      const errorCode = cancelled || (failed > 0 && 'BATCH_HAS_FAILED_PAGES') || undefined;
      const startedAt = telemetryJobStartedAt(jobUid) ?? Date.now();
      settleTelemetryJob({
        featureKey,
        jobUid,
        status: errorCode ? 'failed' : 'success',
        startedAt,
        errorCode,
      });
      jobUid = undefined;
    },
  };
}
