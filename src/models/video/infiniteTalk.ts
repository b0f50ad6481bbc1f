import type { OnProgress } from '../contract/generationParams';
import { scopeTaskId, stripTaskScope } from '../contract/taskIds';
import { upstreamName } from '../contract/upstreamName';
import { hostReferenceMedia } from '../media/hosting';
import { pollGatewayTaskUrl, submitGatewayTask } from '../tasks/gatewayTask';
import type { Payment } from '../transport/gateway';
import { presenterModels } from './upstreamModels';

/** Animates a portrait with a voice. The name that the studio was built with. */
export const infiniteTalkModel = presenterModels.infiniteTalk;

/** Stands before the ids of its tasks, so that a stored one tells who made it. */
export const infiniteTalkScope = 'infinitetalk';

/** The gateway's category for whole applications. */
export const infiniteTalkCategory = 'app';

interface GatewayCall {
  baseUrl: string;
  apiKey: string;
}

export interface InfiniteTalkParams {
  apiModelId: string;
  imageUrl: string;
  audioUrl: string;
  /** See `infiniteTalkEnd`. */
  audioEndTime: number;
}

/** A render ends with its voice, in whole seconds. */
export const infiniteTalkEnd = (voiceSeconds: number): number => Math.ceil(voiceSeconds);

/** Prices are asked for with the same body. */
export const buildInfiniteTalkTaskBody = ({
  apiModelId,
  imageUrl,
  audioUrl,
}: Omit<InfiniteTalkParams, 'audioEndTime'>) => ({
  model: upstreamName(apiModelId),
  image_url: imageUrl,
  audio_url: audioUrl,
});

export const InfiniteTalkClient = {
  /** Answers the task's id with its scope, to be stored before anybody waits for it. */
  async submit({
    baseUrl,
    params: { audioEndTime, ...params },
    ...payment
  }: GatewayCall & Payment & { params: InfiniteTalkParams }): Promise<string> {
    const [imageUrl = ''] = await hostReferenceMedia([params.imageUrl], { kind: 'image' });
    const [audioUrl = ''] = await hostReferenceMedia([params.audioUrl], { kind: 'audio' });
    const taskId = await submitGatewayTask(baseUrl, payment, infiniteTalkCategory, {
      ...buildInfiniteTalkTaskBody({ ...params, imageUrl, audioUrl }),
      extra: { audio_end_time: audioEndTime },
    });
    return scopeTaskId(infiniteTalkScope, taskId);
  },

  /** Answers the video's address. */
  poll: ({
    baseUrl,
    apiKey,
    scopedTaskId,
    onProgress,
  }: GatewayCall & { scopedTaskId: string; onProgress?: OnProgress }): Promise<string> =>
    pollGatewayTaskUrl(baseUrl, apiKey, stripTaskScope(scopedTaskId), 'video', onProgress),
};
