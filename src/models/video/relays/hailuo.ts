import { productBase } from '../../contract/endpoints';
import { ratioOf, required } from '../../contract/requestFields';
import { upstreamName } from '../../contract/upstreamName';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { hostReferenceMedia } from '../../media/hosting';
import { firstId } from '../../tasks/readFields';
import { pollRelayedTask } from '../../tasks/relayPoll';
import { getTaskJson } from '../../tasks/taskQuery';
import { readTaskMediaUrl } from '../../tasks/taskReply';
import { postPaid } from '../../transport/gateway';
import { hailuoModels } from '../upstreamModels';

/** MiniMax's own routes, as the product's gateway relays them. Its call waits, and answers the video's address. */
export const hailuo: VideoAdapter = {
  modelIds: hailuoModels,
  taskScopes: [],
  async callApi(request) {
    const { apiKey, firstFrameImage = '', lastFrameImage = '', onPhase, onProgress } = request;
    const api = `${productBase(request.apiEndpoint)}/minimax/v1`;
    const [first, last] = await hostReferenceMedia([firstFrameImage, lastFrameImage], {
      kind: 'image',
      onPhase,
    });
    const reply = await postPaid(`${api}/video_generation`, request, {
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
    });
    const taskId = required(firstId(reply, ['data.task_id', 'task_id']), '未获取到任务ID');
    return pollRelayedTask(
      `${api}/query/video_generation?task_id=${encodeURIComponent(taskId)}`,
      apiKey,
      onProgress,
      {
        failurePaths: ['data.fail_reason', 'base_resp.status_msg'],
        async findVideo(finished) {
          const fileId = required(firstId(finished, ['file_id']), '任务成功但未返回 file_id');
          return readTaskMediaUrl(
            await getTaskJson(`${api}/files/retrieve?file_id=${encodeURIComponent(fileId)}`, apiKey),
          );
        },
      },
    );
  },
};
