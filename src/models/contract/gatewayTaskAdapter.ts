import { gatewayTaskQuoteRequest, pollGatewayTaskUrl, submitGatewayTask } from '../tasks/gatewayTask';
import { makerBase } from './endpoints';
import type { GenerationParams } from './generationParams';
import { type ReferenceLists, referencesOf } from './requestFields';
import { scopeTaskId, upstreamIdOf } from './taskIds';
import { upstreamName } from './upstreamName';
import { quoteOrNothing, type VideoAdapter } from './videoAdapter';

/** Which upstream model does the job, under which category of the task API. */
export interface GatewayTaskRoute {
  /** The name that the studio was built with. */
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
  /** All but the model. Throws the user's text when a reference is missing. Submission and quote both use it. */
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
  const bodyOf = (run: PreparedRun & { request: GenerationParams; route: Route }) => ({
    model: upstreamName(run.route.model),
    ...family.body(run),
  });
  return {
    modelIds,
    taskScopes,
    buildQuoteRequest: request =>
      quoteOrNothing(() => {
        const references = referencesOf(request);
        const route = family.route(request, references);
        const sourceSeconds = request.inputVideoSeconds;
        return gatewayTaskQuoteRequest(route.category, bodyOf({ request, route, references, sourceSeconds }));
      }),
    async callApi(request) {
      const references = referencesOf(request);
      const route = family.route(request, references);
      // What is missing is said before anything is uploaded.
      bodyOf({ request, route, references });
      const run = await family.prepare(request, references, route);
      const taskId = await submitGatewayTask(
        makerBase(request.apiEndpoint),
        request.apiKey,
        route.category,
        bodyOf({ ...run, request, route }),
        run.extraHeaders,
        request.debugResultId,
      );
      return scopeTaskId(taskScopes.includes(request.model) ? request.model : firstScope, taskId);
    },
    pollResult(taskId, apiKey, apiEndpoint, onProgress) {
      const upstreamId = upstreamIdOf(taskId, taskScopes);
      return pollGatewayTaskUrl(makerBase(apiEndpoint), apiKey, upstreamId, 'video', onProgress);
    },
  };
}
