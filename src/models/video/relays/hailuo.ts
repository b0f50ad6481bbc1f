import { productBase } from '../../contract/endpoints';
import { ratioOf, referencesOf, required } from '../../contract/requestFields';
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
    const { model, taskType, apiEndpoint, onPhase } = request;
    const hasBothFrames = taskType === 'FIRST_LAST_FRAME';
    const images = referencesOf(request).images.slice(0, hasBothFrames ? 2 : 1);
    if (taskType === 'IMG2VID') required(images[0], 'MiniMax Hailuo 图生视频需要选择一张参考图');
    const duration = request.duration && request.duration <= 6 ? 6 : 10;
    const size = request.videoSize || '768P';
    const isLargeOnly = duration === 10 || (hasBothFrames && size === '512P');
    const [first, last] = await hostReferenceMedia(images, { kind: 'image', onPhase });
    const body = {
      model: upstreamName(model),
      prompt: request.prompt,
      duration,
      prompt_optimizer: true,
      callback_url: '',
      aigc_watermark: false,
      first_frame_image: first,
      last_frame_image: last,
      aspect_ratio: ratioOf(request.aspectRatio),
      resolution: model === 'MiniMax-Hailuo-02' && isLargeOnly ? '768P' : size,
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
