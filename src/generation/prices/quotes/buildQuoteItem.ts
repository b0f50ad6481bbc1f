/** Turns a panel's settings into the request that its run would send, by the run's own builders. */
import { getParloApiKey } from '@/account/apiConfig';
import type { NodeMode } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { GenerationParams, ModelRequest } from '@/models/contract/generationParams';
import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { isMjImagineModel } from '@/models/image/midjourney/mjImagine';
import { parloProvider } from '@/models/providers/registry';
import { neverSent } from '@/models/transport/paidOrder';
import { type ActiveModel, resolveModelParams } from '../../catalogue/settings/resolveModelParams';
import { buildImageProviderRequest } from '../../families/imageRequests';
import { buildVideoTaskRequest } from '../../families/video/taskRequest';
import { videoResolutionOf } from '../../launch/modeParams';
import { getSnapshotParamFlags } from '../../rules/modelParams';
import type { QuoteItem } from './records';

const log = createLog('报价');

const lipSyncModelId = 'parlo-wan-lipsync';

/** A price shows before the pictures are chosen: it is that of the fewest that the task needs. */
const fewestImages: Partial<Record<TaskType, number>> = {
  IMG2IMG: 1,
  IMG2VID: 1,
  FIRST_FRAME: 1,
  FIRST_LAST_FRAME: 2,
  LAST_FRAME: 1,
  MULTI_REF: 1,
  MOTION_CONTROL: 1,
};

/** Addresses in place of references, which aren't uploaded for a quote: the gateway only counts them. */
const placeholders = (extension: 'png' | 'mp4' | 'mp3', count: number) =>
  Array.from({ length: count }, (_, index) => `https://quote.invalid/${index + 1}.${extension}`);

const baseRequest = (
  model: string,
  taskType: TaskType | null | undefined,
  images: number,
): GenerationParams => ({
  model,
  apiKey: '',
  order: neverSent,
  apiEndpoint: '',
  apiProvider: 'parlo',
  prompt: 'quote',
  taskType: taskType ?? undefined,
  resolvedImages: placeholders('png', images),
});

/** The gateway's name for a model; nothing when the run goes elsewhere, or there is no key to ask with. */
function quotedUpstreamId(modelId: string | undefined, apiProvider = 'parlo'): string | undefined {
  const config = getModelConfig(modelId ?? '');
  if (!config || !getParloApiKey()) return undefined;
  const { providerId, apiModelId } = resolveModelRoute(config.id, config, apiProvider);
  return providerId === 'parlo' ? apiModelId : undefined;
}

function toItem(item: Omit<QuoteItem, 'request'>, build: () => ModelRequest): QuoteItem | undefined {
  try {
    const request = parloProvider.buildQuoteRequest(build());
    return request && { ...item, request };
  } catch (error) {
    log.info('构造报价请求失败', error);
    return undefined;
  }
}

export interface ConsoleQuoteInput {
  mode: NodeMode;
  modelId: string | undefined;
  taskType?: TaskType | null;
  refCounts: { images: number; videos: number; audios: number };
  activeModel?: ActiveModel;
  config: GenerationConfig;
  apiProvider?: string;
  /** Holds over the config's video size. */
  videoResolution?: string;
  /** The reference videos together. */
  inputVideoSeconds?: number;
}

/** The price request for pictures and videos. */
export function buildConsoleQuoteRequest(input: ConsoleQuoteInput): QuoteItem | undefined {
  const { mode, modelId = '', taskType, refCounts, inputVideoSeconds } = input;
  const upstreamId = quotedUpstreamId(modelId, input.apiProvider);
  const isLipSync = modelId === lipSyncModelId;
  if (!upstreamId || (isLipSync && !inputVideoSeconds)) return undefined;

  const params = resolveModelParams(modelId, mode, input.activeModel, input.config);
  const flags = getSnapshotParamFlags(modelId, taskType);
  const { images, videos, audios } = isLipSync ? { images: 0, videos: 1, audios: 1 } : refCounts;
  const hasOtherReferences = taskType === 'MULTI_REF' && videos + audios > 0;
  const fewest = (taskType && !hasOtherReferences && fewestImages[taskType]) || 0;
  const base = {
    ...baseRequest(mode === 'VIDEO' ? modelId : upstreamId, taskType, Math.max(images, fewest)),
    aspectRatio: flags.snapshotAspectRatio ? params.aspectRatioValue : undefined,
  };

  if (mode === 'VIDEO') {
    const videoSize = input.videoResolution || videoResolutionOf(modelId, params);
    return toItem({ modelId, multiplier: isLipSync ? 1 : params.count, unit: '条' }, () => ({
      ...buildVideoTaskRequest({
        ...base,
        duration: flags.snapshotDuration ? params.duration : undefined,
        videoSize: flags.snapshotVideoSize ? videoSize : undefined,
        referenceVideos: placeholders('mp4', videos),
        referenceAudios: placeholders('mp3', audios),
        // The user's texts don't leave this machine before the run.
        config: { ...params, videoSize, klingNegativePrompt: '' },
      }),
      inputVideoSeconds,
    }));
  }
  // One Midjourney job makes all four pictures.
  const counted = isMjImagineModel(upstreamId)
    ? ({ multiplier: 1, unit: '次' } as const)
    : ({ multiplier: params.count, unit: '张' } as const);
  return toItem({ modelId, ...counted }, () =>
    buildImageProviderRequest({
      ...base,
      imageSize: flags.snapshotImageSize ? params.imageSize : undefined,
      quality: params.quality,
      hd: params.enable2k,
      chaos: params.youchuanChaos,
      stylize: params.youchuanStylize,
      weird: params.youchuanWeird,
      loraStrength: params.loraStrength,
      ...(params.enableCustomSize && { width: params.customWidth, height: params.customHeight }),
    }),
  );
}

export interface ImageToolQuoteInput {
  modelId: string | undefined;
  apiProvider?: string;
  imageSize?: string;
  aspectRatio?: string;
  taskType: TaskType;
  /** The references of each run. */
  imageCount: number;
  runs?: number;
}

export function buildImageToolQuoteRequest(input: ImageToolQuoteInput): QuoteItem | undefined {
  const { modelId = '', imageSize, aspectRatio, taskType, imageCount, runs = 1 } = input;
  const upstreamId = quotedUpstreamId(modelId, input.apiProvider);
  if (!upstreamId || isMjImagineModel(upstreamId)) return undefined;
  return toItem({ modelId, multiplier: runs, unit: '张' }, () =>
    buildImageProviderRequest({ ...baseRequest(upstreamId, taskType, imageCount), imageSize, aspectRatio }),
  );
}
