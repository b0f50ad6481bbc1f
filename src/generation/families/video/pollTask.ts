import { apiService } from '@/models/apiService/apiService';
import type { GenerationParams, OnProgress, StartedTask } from '@/models/contract/generationParams';
import { finishedUrlOf } from '@/models/contract/taskIds';
import type { TaskType } from '@/models/contract/taskTypes';

type PollType = StartedTask['pollType'];

/** Waits for a task's video. The same question serves a run and, after a restart, its stored task. */
export function pollVideoTask(
  pollType: PollType,
  ...task: [taskId: string, apiKey: string, apiEndpoint: string, onProgress?: OnProgress]
): Promise<string> {
  if (pollType === 'kling-text2video') return apiService.pollKlingText2VideoResult(...task);
  if (pollType === 'kling-image2video') return apiService.pollKlingImage2VideoResult(...task);
  if (pollType === 'kling-omni-video') return apiService.pollKlingOmniResult(...task);
  return apiService.pollResult(...task);
}

/** Reports a submitted task before the wait for it begins, so that a restart can go on waiting. */
export async function awaitVideoTask(
  { resultId = '', model, apiKey, apiEndpoint, onTaskStart, onProgress }: GenerationParams,
  taskId: string,
  pollType: PollType,
  taskType?: TaskType,
): Promise<string> {
  const finished = finishedUrlOf(taskId);
  if (finished !== undefined) return finished;
  onTaskStart?.(resultId, taskId, { pollType, taskType, model, apiEndpoint });
  return pollVideoTask(pollType, taskId, apiKey, apiEndpoint ?? '', onProgress);
}
