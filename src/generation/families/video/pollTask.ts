import { apiService } from '@/models/apiService/apiService';
import type { GenerationParams, OnProgress, PollType } from '@/models/contract/generationParams';
import { finishedUrlOf } from '@/models/contract/taskIds';
import type { TaskType } from '@/models/contract/taskTypes';
import { awaitOrder } from '@/models/tasks/awaitOrder';

export type VideoPollType = Extract<PollType, `${string}-video` | `kling-${string}2video`>;

/** Waits for a task's video. The same question serves a run and, after a restart, its stored task. */
export function pollVideoTask(
  pollType: VideoPollType,
  ...task: [taskId: string, apiKey: string, apiEndpoint: string, onProgress?: OnProgress]
): Promise<string> {
  if (pollType === 'kling-text2video') return apiService.pollKlingText2VideoResult(...task);
  if (pollType === 'kling-image2video') return apiService.pollKlingImage2VideoResult(...task);
  if (pollType === 'kling-omni-video') return apiService.pollKlingOmniResult(...task);
  return apiService.pollResult(...task);
}

export async function awaitVideoTask(
  params: GenerationParams,
  taskId: string,
  pollType: VideoPollType,
  taskType?: TaskType,
): Promise<string> {
  const finished = finishedUrlOf(taskId);
  if (finished !== undefined) return finished;
  const { apiKey, apiEndpoint = '', onProgress } = params;
  return awaitOrder({ ...params, taskType }, taskId, pollType, () =>
    pollVideoTask(pollType, taskId, apiKey, apiEndpoint, onProgress),
  );
}
