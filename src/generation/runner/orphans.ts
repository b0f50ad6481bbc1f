import { primaryMediaFields } from '@/canvas/model/mediaFields';
import type { ContentNode } from '@/canvas/model/records';
import { adoptTaskTelemetry, settleOpenNodeTasks } from '@/platform/telemetry/taskTelemetry';
import type { NodePatch } from '../records';
import { buildNodeErrorState, clearedErrorFields } from '../results/errors';
import { interruptedText } from './taskRunner';

const noTask = {
  generationTasks: undefined,
  generationTask: undefined,
  taskId: undefined,
  telemetryTaskUids: undefined,
  slotsPending: undefined,
};

/** The last status of a node whose run has ended with an earlier page: a success when something of it has arrived. */
export function finalizeOrphan({ id, data }: ContentNode): NodePatch {
  const { telemetryTaskUids: uids, loadingStartedAt = Date.now(), images = [] } = data;
  for (const uid of Array.isArray(uids) ? uids : []) {
    adoptTaskTelemetry(uid, id, loadingStartedAt, id, { retryChain: false });
  }
  const firstImage = images.findIndex(Boolean);
  if (firstImage < 0 && !primaryMediaFields.some(field => data[field])) {
    settleOpenNodeTasks(id, {
      status: 'failed',
      errorCode: 'USER_CANCELED',
      errorClass: 'UNKNOWN',
    });
    return {
      ...buildNodeErrorState(new Error(interruptedText), undefined, { errorClass: 'UNKNOWN' }),
      ...noTask,
    };
  }
  settleOpenNodeTasks(id, { status: 'success' });
  return {
    status: 'success',
    progress: 100,
    ...(firstImage >= 0 && { selectedImageIndex: firstImage }),
    ...clearedErrorFields,
    ...noTask,
  };
}
