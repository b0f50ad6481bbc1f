import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import type { PollType, StartedTask } from '@/models/contract/generationParams';
import type { TaskType } from '@/models/contract/taskTypes';
import { firstText } from '@/models/tasks/readFields';
import { taskOwner } from '@/models/tasks/storedTask';
import { peekRequestId } from '@/models/transport/requestIds';
import { latestTaskUidFor } from '@/platform/telemetry/taskTelemetry';
import { isPollType, modeOfTask } from '../families/collectTask';
import type { GenerationTaskState } from '../records';
import { isVirtualResultId, resolveActualResultId } from './resultIds';
import type { RunNodes } from './runNodes';
import { openSlotsOf } from './slots';

const log = createLog('GenTask');

const klingLipSync = 'kling-advanced-lip-sync';

/** Finds how to ask for a task. Earlier versions stored tasks without saying so, or with other words. */
function pollTypeOf(stored: unknown, model: string, taskType: TaskType | null): PollType {
  if (model === klingLipSync) return 'kling-lip-sync';
  if (isPollType(stored)) return stored;
  if (model === 'grok-video-3') return 'grok-video';
  if (model === 'kling-video-o1' || model === 'kling-v3-omni') return 'kling-omni-video';
  // The gateway's own Kling models are tasks like all its others.
  if (!model.includes('kling') || model.startsWith('parlo-')) return 'tavrel-video';
  return taskType === 'TXT2VID' ? 'kling-text2video' : 'kling-image2video';
}

/** A stored task, completed from its node's own fields; null when it can't be asked for. */
export function normalizePersistedTaskState(
  raw: unknown,
  data: CanvasNodeData | undefined,
  { allowNonLoading = false } = {},
): GenerationTaskState | null {
  if (!data || (!allowNonLoading && data.status !== 'loading' && !data.slotsPending)) return null;
  const own = (field: string) => firstText(raw, [field]);
  const taskId = own('taskId') ?? firstText(data, ['taskId']);
  const model = own('model') ?? firstText(data, ['apiModel']);
  const taskType = (own('taskType') ?? firstText(data, ['taskType']) ?? null) as TaskType | null;
  if (!taskId || !model) return null;
  const pollType = pollTypeOf(own('pollType'), model, taskType);
  return withoutUndefined({
    taskId,
    pollType,
    taskType,
    model,
    apiEndpoint: own('apiEndpoint') ?? '',
    provider: own('provider') as GenerationTaskState['provider'],
    mode: modeOfTask(pollType),
    newapiRequestId: own('newapiRequestId'),
    telemetryTaskUid: own('telemetryTaskUid'),
    accountId: own('accountId'),
    originDeviceId: own('originDeviceId'),
  });
}

/** The node's own task, whatever its status. */
const reconnectableTaskOf = (data: CanvasNodeData | undefined): GenerationTaskState | null =>
  normalizePersistedTaskState(data?.generationTask ?? data, data, { allowNonLoading: true });

/** Whether something of the node can still be asked for. */
export const hasReconnectableTask = (data: CanvasNodeData | undefined): boolean =>
  reconnectableTaskOf(data) !== null || (data !== undefined && openSlotsOf(data).length > 0);

/** The tasks that a node waits for, by result id: its own, and those of its slots. */
export function collectResumableTasks(
  node: Pick<CanvasNode, 'id' | 'data'>,
  options?: { allowNonLoading?: boolean },
): Map<string, GenerationTaskState> {
  const data = node.data as CanvasNodeData;
  const tasks = new Map<string, GenerationTaskState>();
  const stored = isRecord(data.generationTasks) ? Object.entries(data.generationTasks) : [];
  const own = stored.some(([resultId]) => isVirtualResultId(resultId))
    ? []
    : ([[node.id, data.generationTask ?? data]] as const);
  for (const [resultId, raw] of [...stored, ...own]) {
    // An entry that names another node has come along with a copy; its result would land there.
    const task =
      resolveActualResultId(resultId) === node.id && normalizePersistedTaskState(raw, data, options);
    if (task && !tasks.has(resultId)) tasks.set(resultId, task);
  }
  return tasks;
}

/** A task as its node and the book of orders keep it. */
export const taskRecordOf = (resultId: string, taskId: string, task: StartedTask): GenerationTaskState =>
  withoutUndefined({
    taskId,
    pollType: task.pollType,
    taskType: task.taskType ?? null,
    model: task.model,
    apiEndpoint: task.apiEndpoint ?? '',
    provider: task.provider,
    mode: modeOfTask(task.pollType),
    newapiRequestId: peekRequestId(resultId)?.requestId,
    telemetryTaskUid: latestTaskUidFor(resultId),
    ...taskOwner(),
  });

/** Keeps running tasks in their nodes, and has the project saved at once: they are paid for. */
export function createTaskStates(nodes: Pick<RunNodes, 'read' | 'write'>, saveSoon: () => void) {
  function keepTask(resultId: string, task: GenerationTaskState): void {
    const nodeId = resolveActualResultId(resultId);
    // Its keys aren't translated when the node gets another id, so the node's own task stands apart.
    const ofSlots = { generationTasks: { ...nodes.read(nodeId)?.generationTasks, [resultId]: task } };
    nodes.write(nodeId, isVirtualResultId(resultId) ? ofSlots : { generationTask: task });
    saveSoon();
  }

  return {
    keepTask,

    persistTaskState(resultId: string, taskId: string, task: StartedTask): void {
      const { pollType, model } = task;
      log.info(`task-persisted result=${resultId} taskId=${taskId} pollType=${pollType} model=${model}`);
      keepTask(resultId, taskRecordOf(resultId, taskId, task));
    },

    /** The task type stays: it is part of what the run was started with, and a retry needs it. */
    clearPersistedTaskState(resultId: string, preserveMeta: boolean): void {
      const nodeId = resolveActualResultId(resultId);
      const { generationTasks, generationTask, taskId } = nodes.read(nodeId) ?? {};
      if (!generationTasks && !generationTask && !taskId) return;
      // Earlier versions kept the node's own task among those of its slots, and its id beside it.
      const { [resultId]: _, ...others } = generationTasks ?? {};
      const clearsOwn = !preserveMeta && !isVirtualResultId(resultId);
      nodes.write(nodeId, {
        ...(generationTasks && { generationTasks: others }),
        ...(clearsOwn && { taskId: undefined, generationTask: undefined }),
      });
      log.info(`task-cleared result=${resultId} preserveMeta=${preserveMeta}`);
      saveSoon();
    },
  };
}

export type TaskStates = ReturnType<typeof createTaskStates>;
