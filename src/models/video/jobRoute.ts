import type { GatewayTaskRoute } from '../contract/gatewayTaskAdapter';
import { type JobModels, taskCategories, type VideoJob } from './upstreamModels';

export interface JobRoute extends GatewayTaskRoute {
  job: VideoJob;
}

/** The upstream model that does a job for an internal model; an unknown model is served as the table's first. */
export function jobRoute(table: Record<string, JobModels>, modelId: string, job: VideoJob): JobRoute {
  const models = table[modelId] ?? Object.values(table)[0] ?? {};
  const model = models[job];
  if (!model) throw new Error(`${modelId} 不支持此功能，请更换模型`);
  return { job, model, category: taskCategories[job] };
}
