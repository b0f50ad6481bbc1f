import { primaryMediaFields } from '@/canvas/model/mediaFields';
import type { ContentNode } from '@/canvas/model/records';
import { neighbours } from '../neighbours';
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
    neighbours.adoptTaskTelemetry(uid, id, loadingStartedAt, id, { retryChain: false });
  }
  const firstImage = images.findIndex(Boolean);
  if (firstImage < 0 && !primaryMediaFields.some(field => data[field])) {
    neighbours.settleOwnerTaskTelemetry(id, {
      status: 'failed',
      errorCode: 'USER_CANCELED',
      errorClass: 'UNKNOWN',
    });
    return {
      ...buildNodeErrorState(new Error(interruptedText), undefined, { errorClass: 'UNKNOWN' }),
      ...noTask,
    };
  }
  neighbours.settleOwnerTaskTelemetry(id, { status: 'success' });
  return {
    status: 'success',
    progress: 100,
    ...(firstImage >= 0 && { selectedImageIndex: firstImage }),
    ...clearedErrorFields,
    ...noTask,
  };
}
