import { createLog } from '@/common/log';
import { makerBase } from '../../contract/endpoints';
import type { GenerationParams } from '../../contract/generationParams';
import { referencesOf } from '../../contract/requestFields';
import { upstreamIdOf } from '../../contract/taskIds';
import { quoteOrNothing, type VideoAdapter } from '../../contract/videoAdapter';
import { parloSeedanceModels } from '../upstreamModels';
import { pollArkTask } from './arkTask';
import { buildParloSeedanceBody } from './bodies';
import { mediaUrlsOf } from './content';
import { type AssetType, replaceWithGatewayAssets, uploadRealPersonAssets } from './gatewayAssets';
import { prepareSeedanceReferences, withReferences } from './prepareReferences';
import { checkRealPersonRequest } from './realPersonMedia';
import { submitSeedance } from './submitSeedance';

const log = createLog('Parlo Seedance');
const scope = 'parlo-seedance';
const path = '/volc/v1/contents/generations/tasks';

/** Has the images and videos reviewed. Voices are never sent as material of a real person. */
async function reviewMaterial(base: string, request: GenerationParams): Promise<GenerationParams> {
  const { images, videos, audios } = referencesOf(request);
  const review = (urls: string[], assetType: AssetType) =>
    replaceWithGatewayAssets(base, request.apiKey, urls, {
      assetType,
      creator: (_base, key, missing) =>
        uploadRealPersonAssets(base, key, missing, assetType, undefined, request.onPhase),
    });
  const reviewedImages = await review(images, 'Image');
  return withReferences(request, { images: reviewedImages, videos: await review(videos, 'Video'), audios });
}

export async function prepareParloSeedanceRequest(
  base: string,
  request: GenerationParams,
): Promise<GenerationParams> {
  if (request.containsFace) await checkRealPersonRequest(request);
  const prepared = await prepareSeedanceReferences(request);
  return request.containsFace ? reviewMaterial(base, prepared) : prepared;
}

export function submitParloSeedanceTask(base: string, request: GenerationParams): Promise<string> {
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
  buildQuoteRequest: request =>
    quoteOrNothing(() => ({ path, method: 'POST', body: buildParloSeedanceBody(request) })),
  async callApi(request) {
    const base = makerBase(request.apiEndpoint);
    return submitParloSeedanceTask(base, await prepareParloSeedanceRequest(base, request));
  },
  pollResult: (taskId, apiKey, apiEndpoint, onProgress) =>
    pollArkTask(makerBase(apiEndpoint) + path, upstreamIdOf(taskId, [scope]), apiKey, onProgress),
};
