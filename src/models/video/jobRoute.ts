import type { ModelRequest } from '../contract/generationParams';
import type { TaskType } from '../contract/taskTypes';
import type { GatewayTaskRoute } from './gatewayTaskAdapter';
import { type JobModels, taskCategories, type VideoJob } from './upstreamModels';

export interface JobRoute extends GatewayTaskRoute {
  job: VideoJob;
}

/** An unknown model is served as the table's first. */
const modelsOf = (table: Record<string, JobModels>, modelId: string): JobModels =>
  table[modelId] ?? Object.values(table)[0] ?? {};

/** The upstream model that does a job for an internal model. */
export function jobRoute(table: Record<string, JobModels>, modelId: string, job: VideoJob): JobRoute {
  const model = modelsOf(table, modelId)[job];
  if (!model) throw new Error(`${modelId} 不支持此功能，请更换模型`);
  return { job, model, category: taskCategories[job] };
}

const jobOfTask: Partial<Record<TaskType, VideoJob>> = {
  TXT2VID: 't2v',
  IMG2VID: 'i2v',
  FIRST_FRAME: 'i2v',
  FIRST_LAST_FRAME: 'i2v',
  MULTI_REF: 'r2v',
  MULTIMODAL: 'r2v',
  VIDEO_EDIT: 'edit',
  VIDEO_EXTEND: 'extend',
  MOTION_CONTROL: 'motion',
};

/** The route of the job that the task type names, where the model offers it; else of the one that fits the images. */
export function routeByTask(
  table: Record<string, JobModels>,
  { model, taskType }: Pick<ModelRequest, 'model' | 'taskType'>,
  imageCount: number,
): JobRoute {
  const offered = modelsOf(table, model);
  if (taskType === 'FIRST_LAST_FRAME' && offered.se) return jobRoute(table, model, 'se');
  const named = taskType && jobOfTask[taskType];
  if (named && offered[named]) return jobRoute(table, model, named);
  if (imageCount > 1 && offered.r2v) return jobRoute(table, model, 'r2v');
  return jobRoute(table, model, imageCount > 0 ? 'i2v' : 't2v');
}
