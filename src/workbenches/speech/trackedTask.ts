import { errorMessage } from '@/common/errors';
import { telemetryErrorFields } from '@/generation/results/errors';
import { settleTaskTelemetry, startTaskTelemetry } from '@/platform/telemetry/taskTelemetry';

/** Counts a paid task of the speech editor in the usage statistics. */
export async function runTrackedSpeechTask<Result>(
  taskType: string,
  modelId: string,
  run: () => Promise<Result>,
): Promise<Result> {
  const uid = startTaskTelemetry({
    nodeId: `tts:${taskType}:${crypto.randomUUID().slice(0, 8)}`,
    featureKey: 'studio.tts',
    entry: 'panel',
    mode: 'AUDIO',
    provider: 'parlo',
    modelId,
    taskType,
  });
  try {
    const result = await run();
    settleTaskTelemetry(uid, { status: 'success' });
    return result;
  } catch (error) {
    settleTaskTelemetry(uid, { status: 'failed', ...telemetryErrorFields(error, errorMessage(error)) });
    throw error;
  }
}
