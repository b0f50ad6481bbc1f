import { makerBase } from '../contract/endpoints';
import type { ModelRequest } from '../contract/generationParams';
import { inputSecondsHeader, type ReferenceLists, referencesOf } from '../contract/requestFields';
import { scopeTaskId, upstreamIdOf } from '../contract/taskIds';
import { upstreamName } from '../contract/upstreamName';
import type { VideoAdapter } from '../contract/videoAdapter';
import { gatewayTaskQuoteRequest, pollGatewayTaskUrl, submitGatewayTask } from '../tasks/gatewayTask';
import { hostReferences } from './hostReferences';

/** Which upstream model does the job, under which category of the task API. */
export interface GatewayTaskRoute {
  /** The name that the studio was built with. */
  model: string;
  category: string;
}

interface PreparedRun {
  /** The references as the upstream can read them, in their order. */
  references: ReferenceLists;
  /** Total seconds of the source videos, where the route bills or sends them. */
  sourceSeconds?: number;
}

export interface GatewayTaskRun<Route> extends PreparedRun {
  request: ModelRequest;
  route: Route;
}

interface GatewayTaskFamily<Route extends GatewayTaskRoute> {
  modelIds: readonly string[];
  /** The gateway bills the seconds of the source videos, and hears of them in a header. */
  billsSource?: boolean;
  /** The scopes of task ids. A model that isn't among them takes the first. By default each model id is a scope. */
  taskScopes?: readonly string[];
  route(request: ModelRequest, references: ReferenceLists): Route;
  /** The body without the model, for submission and quote. Throws the user's text when a reference is missing. */
  body(run: GatewayTaskRun<Route>): Record<string, unknown>;
  /**
   * Tests, measures and uploads the references, of which it gets those that the body names; a family without limits and
   * measures needs none. A quote never does any of it.
   */
  prepare?(request: ModelRequest, references: ReferenceLists, route: Route): Promise<PreparedRun>;
}

/** The references that a body sends: what else is connected needn't be uploaded. */
function namedIn(body: Record<string, unknown>, { images, videos, audios }: ReferenceLists): ReferenceLists {
  const named = new Set<unknown>();
  function collect(value: unknown) {
    if (typeof value === 'object' && value !== null) Object.values(value).forEach(collect);
    else named.add(value);
  }
  collect(body);
  const isNamed = (url: string) => named.has(url);
  return { images: images.filter(isNamed), videos: videos.filter(isNamed), audios: audios.filter(isNamed) };
}

/** A video adapter on the gateway's task API: says only what is particular to its models. */
export function createGatewayTaskAdapter<Route extends GatewayTaskRoute>(
  family: GatewayTaskFamily<Route>,
): VideoAdapter {
  const { modelIds, taskScopes = modelIds, billsSource = false } = family;
  const [firstScope = ''] = taskScopes;
  const bodyOf = (run: GatewayTaskRun<Route>) => ({
    model: upstreamName(run.route.model),
    ...family.body(run),
  });
  const prepare: NonNullable<typeof family.prepare> =
    family.prepare ??
    (async ({ onPhase }, references) => ({ references: await hostReferences(references, onPhase) }));
  return {
    modelIds,
    taskScopes,
    buildQuoteRequest(request) {
      const references = referencesOf(request);
      const route = family.route(request, references);
      const sourceSeconds = request.inputVideoSeconds;
      const body = bodyOf({ request, route, references, sourceSeconds });
      const isBilled = billsSource && namedIn(body, references).videos.length > 0;
      const headers = isBilled ? inputSecondsHeader(sourceSeconds) : undefined;
      return { ...gatewayTaskQuoteRequest(route.category, body), ...(headers && { headers }) };
    },
    async callApi(request) {
      const references = referencesOf(request);
      const route = family.route(request, references);
      // Building the body first reports missing references before anything is uploaded.
      const draft = bodyOf({ request, route, references });
      const run = await prepare(request, namedIn(draft, references), route);
      const taskId = await submitGatewayTask(
        makerBase(request.apiEndpoint),
        request,
        route.category,
        bodyOf({ ...run, request, route }),
        billsSource ? inputSecondsHeader(run.sourceSeconds) : undefined,
      );
      return scopeTaskId(taskScopes.includes(request.model) ? request.model : firstScope, taskId);
    },
    pollResult(taskId, apiKey, apiEndpoint, onProgress) {
      const upstreamId = upstreamIdOf(taskId, taskScopes);
      return pollGatewayTaskUrl(makerBase(apiEndpoint), apiKey, upstreamId, 'video', onProgress);
    },
  };
}
