import { primaryMediaFields } from '@/canvas/model/nodeFields';
import type { CanvasNodeData, ContentNode, NodeMode } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { describeUnknownOutcome } from '@/models/transport/failure';
import { adoptTaskTelemetry, settleOpenNodeTasks } from '@/platform/telemetry/taskTelemetry';
import { neighbours } from '../neighbours';
import type { NodePatch } from '../records';
import { buildNodeErrorState } from '../results/errors';
import { describeShortage, shownSlot, unknownFate } from './slots';
import { interruptedText } from './taskRunner';

const noTask = {
  generationTasks: undefined,
  generationTask: undefined,
  taskId: undefined,
  telemetryTaskUids: undefined,
  slotsPending: undefined,
};

const counters: Partial<Record<NodeMode, string>> = { IMAGE: '张图片', VIDEO: '个视频', AUDIO: '段音频' };

/** The error of a run that was cut off by a reload: nobody can ask for its result, but it may be charged. */
function lossOf({ mode, images = [] }: CanvasNodeData): string {
  const counter = mode && counters[mode];
  if (!counter) return interruptedText;
  return describeUnknownOutcome(`生成已中断，${Math.max(1, images.length)} ${counter}没有取回`);
}

/**
 * The last status of a node whose run has ended with an earlier page: a success when something of it has
 * arrived. `isUnsent` where that page had ordered nothing yet.
 */
export function finalizeOrphan({ id, data }: ContentNode, isUnsent: boolean): NodePatch {
  const { telemetryTaskUids: uids, loadingStartedAt = Date.now(), images = [] } = data;
  for (const uid of Array.isArray(uids) ? uids : []) {
    adoptTaskTelemetry(uid, id, loadingStartedAt, id, { retryChain: false });
  }
  const made = images.flatMap((image, slot) => (image ? slot : []));
  if (made.length === 0 && !primaryMediaFields.some(field => data[field])) {
    settleOpenNodeTasks(id, {
      status: 'failed',
      errorCode: 'USER_CANCELED',
      errorClass: 'UNKNOWN',
    });
    const unsentText = neighbours.describeLostInputs(data) ?? interruptedText;
    return {
      ...buildNodeErrorState(new Error(isUnsent ? unsentText : lossOf(data)), undefined, {
        errorClass: 'UNKNOWN',
      }),
      ...noTask,
    };
  }
  settleOpenNodeTasks(id, { status: 'success' });
  return {
    status: 'success',
    progress: 100,
    ...(made.length > 0 && { selectedImageIndex: shownSlot(made, data) }),
    ...clearedErrorFields,
    errorMessage: describeShortage(made.length, images.length, 0, isUnsent ? '' : unknownFate),
    ...noTask,
  };
}
