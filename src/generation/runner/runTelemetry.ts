import type { NodeMode } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import type { TaskTelemetryStart } from '@/platform/telemetry/taskTelemetry';
import { startTaskTelemetry } from '@/platform/telemetry/taskTelemetry';
import type { UpdateNodeData } from '../records';

export function featureKeyForGeneration(
  mode: NodeMode,
  taskType: TaskType | undefined,
  referenceCount: number,
): string {
  if (mode === 'TEXT') return 'canvas.gen.text';
  if (mode === 'AUDIO') return 'canvas.gen.audio';
  if (mode === 'VIDEO' && taskType === 'LIP_SYNC') return 'canvas.gen.lipsync';
  const isFromWords = taskType ? taskType === 'TXT2VID' || taskType === 'TXT2IMG' : referenceCount === 0;
  return `canvas.gen.${isFromWords ? 'text' : 'img'}2${mode === 'VIDEO' ? 'video' : 'img'}`;
}

/** The open tasks of each node that runs. The node holds their uids, so that they can be ended after a restart. */
const openTasks = new Map<string, { uids: string[]; outstanding: number }>();

/** Counts one run in the usage statistics. */
export function beginRunTelemetry(task: TaskTelemetryStart, write: UpdateNodeData) {
  const { nodeId, ownerId = nodeId } = task;
  const open = openTasks.get(ownerId) ?? { uids: [], outstanding: 0 };
  openTasks.set(ownerId, open);
  open.outstanding++;
  let uid = '';

  function start(modelId: string) {
    const replaced = uid;
    uid = startTaskTelemetry({ ...task, modelId });
    open.uids = [...open.uids, uid].filter(one => one && one !== replaced);
    write(ownerId, { telemetryTaskUids: open.uids.length > 0 ? open.uids : undefined });
  }

  start(task.modelId);
  return {
    /** The run goes on as a task of another model. */
    replaceWith: start,
    end(): void {
      if (--open.outstanding > 0) return;
      openTasks.delete(ownerId);
      write(ownerId, { telemetryTaskUids: undefined });
    },
  };
}

export type RunTelemetry = ReturnType<typeof beginRunTelemetry>;
