import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { isTaskType, taskTypeTable } from '../catalogue/taskTypeTable';
import {
  isArkSeedanceModel,
  isDoubaoSeedanceModel,
  isKlingOmniModel,
  isParloSeedanceModel,
  isViduModel,
  seedanceLiteModelId,
} from './modelFlags';
import { referencesOf } from './referenceLimits';

/** The short name of a task, which doesn't tell the kinds of frames apart. */
export function getTaskTypeLabel(taskType: string | null | undefined): string {
  if (!isTaskType(taskType) || taskType === 'LAST_FRAME') return '当前模式';
  const isFromFrames = taskType === 'FIRST_FRAME' || taskType === 'FIRST_LAST_FRAME';
  return taskTypeTable[isFromFrames ? 'IMG2VID' : taskType].label;
}

const viduReferenceModelIds = ['viduq2', 'viduq2-pro', 'viduq3', 'viduq3-mix'];

function ownLabel(taskType: TaskType, id: string): string | undefined {
  if (taskType === 'IMG2VID') {
    if (isKlingOmniModel(id) || isArkSeedanceModel(id)) return '全能参考';
    if (isDoubaoSeedanceModel(id)) return '首帧生视频';
    const config = getModelConfig(id);
    if (config?.videoSupplier && referencesOf(taskType, config).maxImages > 1) return '多图生视频';
  }
  if (taskType === 'FIRST_FRAME' && (id === seedanceLiteModelId || isViduModel(id))) return '首帧生视频';
  if (taskType === 'MULTI_REF') {
    if (id === seedanceLiteModelId) return '参考图(1-4)';
    if (viduReferenceModelIds.includes(id)) return '参考图(1-7)';
    if (isParloSeedanceModel(id)) return '多图生视频';
  }
  return undefined;
}

/** The model's name for a task, in menus and messages. */
export function getModelTaskTypeLabel(
  taskType: TaskType | null | undefined,
  { modelId }: { modelId: string },
): string {
  if (!taskType) return getTaskTypeLabel(taskType);
  return ownLabel(taskType, modelId) ?? taskTypeTable[taskType].label;
}
