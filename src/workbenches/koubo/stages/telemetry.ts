import { attempt } from '@/common/attempt';
import {
  emitJobStart,
  openTelemetryJob,
  settleTelemetryJob,
  telemetryJobStartedAt,
} from '@/platform/telemetry/jobTelemetry';
import { settleNodeTaskTelemetry, startTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import type { KouboStageName } from '../records';

const featureKey = 'studio.koubo';
const entry = 'panel';

const modes: Record<KouboStageName, string> = {
  script: 'TEXT',
  voice: 'AUDIO',
  avatar: 'VIDEO',
  subtitle: 'TEXT',
  final: 'VIDEO',
  cover: 'IMAGE',
};

/** Tells of a run. The finished film ends the job that all its stages belong to. */
export function startStageTelemetry(
  ownerId: string,
  stage: KouboStageName,
  modelId?: () => string | undefined,
) {
  const { jobUid, isNew } = openTelemetryJob(ownerId);
  if (isNew) emitJobStart({ featureKey, jobUid, entry });
  const nodeId = `${jobUid}:${stage}`;
  startTaskTelemetry({
    nodeId,
    featureKey,
    entry,
    jobUid,
    taskType: stage,
    mode: modes[stage],
    modelId: attempt(() => modelId?.()) ?? '',
    provider: 'parlo',
  });
  return (isDone: boolean) => {
    const outcome = isDone
      ? ({ status: 'success' } as const)
      : ({ status: 'failed', errorCode: 'STAGE_FAILED' } as const);
    settleNodeTaskTelemetry(nodeId, outcome);
    if (stage !== 'final') return;
    settleTelemetryJob({
      featureKey,
      jobUid,
      startedAt: telemetryJobStartedAt(jobUid) ?? Date.now(),
      ...outcome,
    });
  };
}
