import type { TaskType } from '@/models/contract/taskTypes';
import { promptMaxOf } from './modelParams';

/** The number of characters that a prompt may have before its counter warns. */
export const getPromptMaxLength = (run: { modelId: string; taskType?: TaskType | null }): number =>
  promptMaxOf(run.modelId, run.taskType) ?? 10_000;
