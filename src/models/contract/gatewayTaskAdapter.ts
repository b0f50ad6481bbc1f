import { gatewayTaskQuoteRequest, pollGatewayTaskUrl, submitGatewayTask } from '../tasks/gatewayTask';
import { makerBase } from './endpoints';
import type { GenerationParams } from './generationParams';
import { type ReferenceLists, referencesOf } from './requestFields';
import { scopeTaskId, stripTaskScope } from './taskIds';
import type { VideoAdapter } from './videoAdapter';

/** Which upstream model does the job, under which category of the task API. */
export interface GatewayTaskRoute {
  model: string;
  category: string;
}

export interface PreparedRun {
  /** The references as the upstream can read them, in their order. */
  references: ReferenceLists;
  /** Total seconds of the source videos, where the route bills or sends them. */
  sourceSeconds?: number;
  extraHeaders?: Record<string, string>;
}

export interface GatewayTaskFamily<Route extends GatewayTaskRoute> {
  modelIds: readonly string[];
  /** When it holds no scope for a model, the first one is used. By default every model id is its own scope. */
  taskScopes?: readonly string[];
  route(request: GenerationParams, references: ReferenceLists): Route;
  /** Throws the user's text when a reference is missing. Submission and quote both use it. */
  body(run: PreparedRun & { request: GenerationParams; route: Route }): Record<string, unknown>;
  /** Tests, measures and uploads the references. A quote never does. */
  prepare(request: GenerationParams, references: ReferenceLists, route: Route): Promise<PreparedRun>;
}

/** A video adapter on the gateway's task API: says only what is particular to its models. */
export function createGatewayTaskAdapter<Route extends GatewayTaskRoute>(
  family: GatewayTaskFamily<Route>,
): VideoAdapter {
  const { modelIds, taskScopes = modelIds } = family;
  const [firstScope = ''] = taskScopes;
  return {
    modelIds,
    taskScopes,
    buildQuoteRequest(request) {
      try {
        const references = referencesOf(request);
        const route = family.route(request, references);
        return gatewayTaskQuoteRequest(route.category, family.body({ request, route, references }));
      } catch {
        // A run that lacks a reference has no price yet.
        return undefined;
      }
    },
    async callApi(request) {
      const references = referencesOf(request);
      const route = family.route(request, references);
      const run = await family.prepare(request, references, route);
      const taskId = await submitGatewayTask(
        makerBase(request.apiEndpoint),
        request.apiKey,
        route.category,
        family.body({ ...run, request, route }),
        run.extraHeaders,
        request.debugResultId,
      );
      return scopeTaskId(taskScopes.includes(request.model) ? request.model : firstScope, taskId);
    },
    pollResult(taskId, apiKey, apiEndpoint, onProgress) {
      const scope = taskScopes.find(name => taskId.startsWith(`${name}:`));
      const upstreamId = scope ? stripTaskScope(taskId) : taskId;
      return pollGatewayTaskUrl(makerBase(apiEndpoint), apiKey, upstreamId, 'video', onProgress);
    },
  };
}
