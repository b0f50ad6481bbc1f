import { productBase } from '../../contract/endpoints';
import { ratioOf, required } from '../../contract/requestFields';
import { stripTaskScope } from '../../contract/taskIds';
import { upstreamName } from '../../contract/upstreamName';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { hostReferenceMedia } from '../../media/hosting';
import { firstId } from '../../tasks/readFields';
import { pollRelayedTask } from '../../tasks/relayPoll';
import { getTaskJson } from '../../tasks/taskQuery';
import { readTaskMediaUrl } from '../../tasks/taskReply';
import { submitVideo } from '../submitVideo';
import { hailuoModels } from '../upstreamModels';

const scope = 'hailuo';
const api = (endpoint?: string) => `${productBase(endpoint)}/minimax/v1`;

/** MiniMax's own routes, as the product's gateway relays them. */
export const hailuo: VideoAdapter = {
  modelIds: hailuoModels,
  taskScopes: [scope],
  async callApi(request) {
    const { apiEndpoint, firstFrameImage = '', lastFrameImage = '', onPhase } = request;
    const [first, last] = await hostReferenceMedia([firstFrameImage, lastFrameImage], {
      kind: 'image',
      onPhase,
    });
    const body = {
      model: upstreamName(request.model),
      prompt: request.prompt,
      duration: request.duration,
      prompt_optimizer: request.promptOptimizer ?? true,
      callback_url: '',
      aigc_watermark: false,
      first_frame_image: first || undefined,
      last_frame_image: last || undefined,
      aspect_ratio: ratioOf(request.aspectRatio),
      resolution: request.resolution,
    };
    return submitVideo(request, {
      url: `${api(apiEndpoint)}/video_generation`,
      body,
      scope,
      idPaths: ['data.task_id', 'task_id'],
      noTaskText: '未获取到任务ID',
    });
  },
  pollResult(taskId, apiKey, endpoint, onProgress) {
    const id = encodeURIComponent(stripTaskScope(taskId));
    return pollRelayedTask(`${api(endpoint)}/query/video_generation?task_id=${id}`, apiKey, onProgress, {
      // `base_resp` may speak of the question, which went well.
      readFailure: reply =>
        reply.data?.fail_reason || (reply.base_resp?.status_code && reply.base_resp.status_msg),
      async findVideo(finished) {
        const fileId = required(firstId(finished, ['file_id']), '任务成功但未返回 file_id');
        return readTaskMediaUrl(
          await getTaskJson(`${api(endpoint)}/files/retrieve?file_id=${encodeURIComponent(fileId)}`, apiKey),
        );
      },
    });
  },
};
