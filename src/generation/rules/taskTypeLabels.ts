import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { isTaskType, taskTypeTable } from '../catalogue/taskTypeTable';

/** The short name of a task, which doesn't tell the kinds of frames apart. */
export function getTaskTypeLabel(taskType: string | null | undefined): string {
  if (!isTaskType(taskType) || taskType === 'LAST_FRAME') return '当前模式';
  const isFromFrames = taskType === 'FIRST_FRAME' || taskType === 'FIRST_LAST_FRAME';
  return taskTypeTable[isFromFrames ? 'IMG2VID' : taskType].label;
}

/** The model's name for a task, in menus and messages. */
export function getModelTaskTypeLabel(
  taskType: TaskType | null | undefined,
  { modelId }: { modelId: string },
): string {
  if (!taskType) return getTaskTypeLabel(taskType);
  const config = getModelConfig(modelId);
  if (taskType === 'IMG2VID' && config?.mixesInImageTask) return '全能参考';
  return config?.taskTypeOverrides?.[taskType]?.label ?? taskTypeTable[taskType].label;
}
