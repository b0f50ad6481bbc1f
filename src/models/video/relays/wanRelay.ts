/*
 * Submits a Wan task made from one first-frame picture and polls it under the same base address.
 * The picture is checked, then hosted, and only its hosted address enters the body. A request
 * without a picture is refused at the start.
 */
import { productBase } from '../../contract/endpoints';
import { referencesOf, required } from '../../contract/requestFields';
import { stripTaskScope } from '../../contract/taskIds';
import { upstreamName } from '../../contract/upstreamName';
import type { VideoAdapter } from '../../contract/videoAdapter';
import { hostReferenceMedia } from '../../media/hosting';
import { checkImageSize } from '../../media/mediaLimits';
import { pollRelayedTask } from '../../tasks/relayPoll';
import { submitVideo } from '../submitVideo';
import { olderWanEdges, wanPictures, wanRelayModels } from '../upstreamModels';

const scope = 'wan';
const api = (endpoint?: string) => `${productBase(endpoint)}/alibailian/api/v1`;

/** Wan on DashScope's route, as the product's gateway relays it. */
export const wanRelay: VideoAdapter = {
  modelIds: wanRelayModels,
  taskScopes: [scope],
  async callApi(request) {
    const { prompt, negativePrompt = '', audioUrl = '', template = '', onPhase } = request;
    const frame = required(referencesOf(request).images[0], 'Wan model requires a first-frame image');
    // Checked ahead of hosting, so a picture of the wrong size is refused without an upload.
    await checkImageSize(frame, '参考图', olderWanEdges);
    // Hosting takes a list and answers one, so the single frame is wrapped and unpacked again.
    const [img_url] = await hostReferenceMedia([frame], {
      kind: 'image',
      onPhase,
      fit: wanPictures,
    });
    // The duration is read as a whole number: `"8s"` gives 8, while a missing, unreadable or zero
    // one gives 5. A seed of 0 is kept, since only a missing one becomes -1.
    const body = {
      model: upstreamName(request.model),
      input: { prompt, negative_prompt: negativePrompt, img_url, audio_url: audioUrl, template },
      parameters: {
        resolution: request.videoSize || '720P',
        duration: Number.parseInt(String(request.duration), 10) || 5,
        prompt_extend: true,
        watermark: request.watermark ?? false,
        audio: request.audio === true || request.audio === 'on',
        seed: request.seed ?? -1,
      },
    };
    const url = `${api(request.apiEndpoint)}/services/aigc/video-generation/video-synthesis`;
    return submitVideo(request, {
      url,
      body,
      scope,
      idPaths: ['output.task_id'],
      noTaskText: '创建任务失败: 未返回 task_id',
    });
  },
  // Ids carry the `wan` scope inside the program, and it is removed before the service is asked.
  pollResult: (taskId, apiKey, endpoint, onProgress) =>
    pollRelayedTask(
      `${api(endpoint)}/tasks/${encodeURIComponent(stripTaskScope(taskId))}`,
      apiKey,
      onProgress,
    ),
};
