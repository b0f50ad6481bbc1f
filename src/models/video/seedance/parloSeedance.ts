import { createLog } from '@/common/log';
import { makerBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { upstreamIdOf } from '../../contract/taskIds';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { parloSeedanceModels } from '../upstreamModels';
import { pollArkTask } from './arkTask';
import { buildParloSeedanceBody } from './bodies';
import { mediaUrlsOf } from './content';
import { replaceWithGatewayAssets, uploadRealPersonAssets } from './gatewayAssets';
import { prepareSeedanceRun } from './prepareReferences';
import { seedanceQuoteRequest, submitSeedance } from './submitSeedance';

const log = createLog('Parlo Seedance');
const scope = 'parlo-seedance';
const path = '/volc/v1/contents/generations/tasks';

/** Images and videos of real persons are reviewed; their voices are never sent as such material. */
export function prepareParloSeedanceRequest(base: string, request: ModelRequest): Promise<ModelRequest> {
  const { apiKey, onPhase } = request;
  return prepareSeedanceRun(request, async (urls, assetType) => {
    if (assetType === 'Audio') return urls;
    return replaceWithGatewayAssets(base, apiKey, urls, {
      creator: (_base, _key, missing) =>
        uploadRealPersonAssets(base, apiKey, missing, assetType, undefined, onPhase),
    });
  });
}

export function submitParloSeedanceTask(base: string, request: ModelRequest): Promise<string> {
  const url = base + path;
  const body = buildParloSeedanceBody(request);
  const { taskType, containsFace, referenceImages } = request;
  const mediaUrls = mediaUrlsOf(body.content);
  log.info(
    '提交任务请求参数',
    { url, taskType, containsFace, referenceImages, mediaUrls },
    JSON.stringify(body, null, 2),
  );
  return submitSeedance(request, { url, body, scope, noTaskText: 'Parlo Seedance 未返回任务 ID' });
}

/** Seedance on the gateway's relay of the Ark route. */
export const parloSeedance: VideoAdapter = {
  modelIds: Object.keys(parloSeedanceModels),
  taskScopes: [scope],
  buildQuoteRequest: request => seedanceQuoteRequest(path, request, buildParloSeedanceBody),
  async callApi(request) {
    const base = makerBase(request.apiEndpoint);
    return submitParloSeedanceTask(base, await prepareParloSeedanceRequest(base, request));
  },
  pollResult: (taskId, apiKey, apiEndpoint, onProgress) =>
    pollArkTask(makerBase(apiEndpoint) + path, upstreamIdOf(taskId, [scope]), apiKey, onProgress),
};
