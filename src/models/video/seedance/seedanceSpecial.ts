import { productBase } from '../../contract/endpoints';
import { referencesOf } from '../../contract/requestFields';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { hostReferences } from '../hostReferences';
import { submitVideo } from '../submitVideo';
import { seedanceSpecialModels } from '../upstreamModels';
import { pollOnVideosPath } from '../videoPolls';
import { buildSeedanceSpecialBody } from './bodies';
import { frameItems, soundAndMotionItems } from './content';
import { withoutSpareReferences } from './prepareReferences';

const scope = 'seedance-special';

/** Seedance at a special price on the product's gateway. */
export const seedanceSpecial: VideoAdapter = {
  modelIds: seedanceSpecialModels,
  taskScopes: [scope],
  async callApi(request) {
    const used = referencesOf(withoutSpareReferences(request));
    const { images, ...others } = await hostReferences(used, request.onPhase);
    const isFrames = request.taskType === 'FIRST_LAST_FRAME';
    const body = isFrames
      ? buildSeedanceSpecialBody(request, [], frameItems(images, 'Seedance 2.0 首尾帧模式需要 2 张图片'))
      : buildSeedanceSpecialBody(request, images, soundAndMotionItems(others));
    return submitVideo(request, { url: `${productBase(request.apiEndpoint)}/v1/videos`, body, scope });
  },
  pollResult: pollOnVideosPath([scope], productBase),
};
