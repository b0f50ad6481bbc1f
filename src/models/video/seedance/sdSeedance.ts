import { createLog } from '@/common/log';
import { makerBase } from '../../contract/endpoints';
import type { ModelRequest } from '../../contract/generationParams';
import { referencesOf } from '../../contract/requestFields';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { sdSeedanceModels } from '../upstreamModels';
import { pollOnVideosPath } from '../videoPolls';
import { buildSdSeedanceBody } from './bodies';
import { replaceWithGatewayAssets } from './gatewayAssets';
import { prepareSeedanceRun } from './prepareReferences';
import { seedanceQuoteRequest, submitSeedance } from './submitSeedance';

const log = createLog('SD Seedance');
const scope = 'sd-seedance';
const path = '/v1/videos';

export function submitSdSeedanceTask(base: string, request: ModelRequest): Promise<string> {
  const url = base + path;
  const body = buildSdSeedanceBody(request);
  const { taskType, containsFace } = request;
  const { images, videos, audios } = referencesOf(request);
  const refs = { images: images.length, videos: videos.length, audios: audios.length };
  log.info('提交任务', { url, taskType, model: body.model, containsFace, refs });
  return submitSeedance(request, { url, body, scope, noTaskText: 'SD Seedance 未返回任务 ID' });
}

/** Seedance on the gateway's SD channel, which takes real-person material as registered assets. */
export const sdSeedance: VideoAdapter = {
  modelIds: Object.keys(sdSeedanceModels),
  taskScopes: [scope],
  buildQuoteRequest: request => seedanceQuoteRequest(path, request, buildSdSeedanceBody),
  async callApi(request) {
    const base = makerBase(request.apiEndpoint);
    const channel = sdSeedanceModels[request.model]?.assetChannel;
    const prepared = await prepareSeedanceRun(request, (urls, assetType) =>
      replaceWithGatewayAssets(base, request.apiKey, urls, { assetType, channel }),
    );
    return submitSdSeedanceTask(base, prepared);
  },
  pollResult: pollOnVideosPath([scope], makerBase),
};
