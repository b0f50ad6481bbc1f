/*
 * Sends each run on the maker's gateway to the module that can make it: a video adapter if the
 * model has one, else the first fitting entry of `imageRoads`. A run and its quote look in the
 * same order and get the same prepared request, so that the price belongs to what would be sent.
 * `callApi` may hand back a video's task id, which `pollResult` later follows. Batches go past the
 * table on their own path.
 */
import { installationAddresses } from '@/common/installation';
import { createLog } from '@/common/log';
import { makerBase } from '../contract/endpoints';
import type { ModelRequest, OnProgress } from '../contract/generationParams';
import type { QuoteRequest } from '../contract/videoAdapter';
import { parloImageSizeFor, supportedParloModelIds } from '../definitions/makerChannel';
import {
  geminiImageQuoteRequest,
  generateGeminiImage,
  submitGeminiImageRequest,
} from '../image/gemini/geminiImage';
import type { GeminiImageAnswer } from '../image/gemini/parseReply';
import { generateGptImage, generateGptImageBatch, gptImageQuoteRequest } from '../image/gpt/gptImage';
import {
  generateMjImagineImages,
  isMjImagineModel,
  mjImagineQuoteRequest,
} from '../image/midjourney/mjImagine';
import { isRunningHubImageModel } from '../image/runningHub/payload';
import { generateRunningHubImage, runningHubImageQuoteRequest } from '../image/runningHub/runningHubImage';
import {
  gatewaySeedreamQuoteRequest,
  generateGatewaySeedreamImage,
  isGatewaySeedreamModel,
} from '../image/seedream/gatewaySeedream';
import { pollImageTask } from '../tasks/imageTask';
import { getAdapterForTask, getVideoAdapter } from '../video/registry';
import { BaseProvider } from './baseProvider';

const log = createLog('报价');

/**
 * Names are compared whole. The list opens both the single road and the batch path, so a new id
 * here reaches both.
 */
const parloGptImageModelIds = ['gpt-image-2', 'gpt-image-2.5', 'gpt-image-2[o]', 'gpt-image-2[tj]'];

/** One way to make images on the gateway, with the request by which its price is asked for. */
interface ImageRoad {
  serves(model: string): boolean;
  generate(request: ModelRequest): Promise<string>;
  quote(request: ModelRequest): QuoteRequest;
}

/** The first that serves a model has it. */
const imageRoads: readonly ImageRoad[] = [
  {
    serves: isRunningHubImageModel,
    generate: generateRunningHubImage,
    quote: runningHubImageQuoteRequest,
  },
  {
    serves: isMjImagineModel,
    // The entry is in the table for its quote; the images themselves come from
    // `callImageBatchApi`. Being async, this rejects rather than throwing at once.
    async generate() {
      throw new Error('悠船V8.2（特价）一次固定生成 4 张，不支持单张生成');
    },
    quote: mjImagineQuoteRequest,
  },
  {
    serves: model => parloGptImageModelIds.includes(model),
    generate: generateGptImage,
    quote: gptImageQuoteRequest,
  },
  {
    serves: isGatewaySeedreamModel,
    generate: generateGatewaySeedreamImage,
    quote: gatewaySeedreamQuoteRequest,
  },
  {
    // A prefix fits many names and the first fit wins, so an entry for one special `gemini-` model
    // would have to stand above this one.
    serves: model => model.startsWith('gemini-'),
    generate: generateGeminiImage,
    quote: geminiImageQuoteRequest,
  },
];

const roadOf = (model: string) => imageRoads.find(road => road.serves(model));

/** The maker's gateway. */
export class ParloProvider extends BaseProvider {
  constructor() {
    super({ providerId: 'parlo', name: 'ParloAI', baseUrl: installationAddresses().makerGateway });
  }

  /**
   * Returns a copy, so the caller's request keeps its own size and endpoint. The two fields come
   * after the spread because they must win over the originals.
   */
  private prepare(request: ModelRequest): ModelRequest {
    const imageSize = parloImageSizeFor(request.model, request.imageSize);
    return { ...request, imageSize, apiEndpoint: makerBase(request.apiEndpoint) };
  }

  /** Answers an image's address, or the id of a video's task. */
  async callApi(request: ModelRequest): Promise<string> {
    const { model } = request;
    if (!supportedParloModelIds.has(model)) throw new Error(`ParloAI 不支持此模型: ${model}`);
    const params = this.prepare(request);
    const adapter = getVideoAdapter(model);
    if (adapter) return adapter.callApi(params);
    // A supported model with neither adapter nor road is made as a Gemini image;
    // `buildQuoteRequest` has no such fallback and gives no quote for it.
    return (roadOf(model)?.generate ?? generateGeminiImage)(params);
  }

  /** The upstream request of a run, without sending or uploading anything; nothing when it has no price. */
  buildQuoteRequest(request: ModelRequest): QuoteRequest | undefined {
    const { model } = request;
    if (!supportedParloModelIds.has(model)) return undefined;
    try {
      const params = this.prepare(request);
      const adapter = getVideoAdapter(model);
      // An adapter without `buildQuoteRequest` gives undefined; the image roads aren't tried for a
      // video model.
      return adapter ? adapter.buildQuoteRequest?.(params) : roadOf(model)?.quote(params);
    } catch (error) {
      // A quote that can't be built is logged and answered as missing, so the caller needs no
      // catch of its own.
      log.info('构造报价请求失败', model, error);
      return undefined;
    }
  }

  async callImageBatchApi(request: ModelRequest): Promise<string[]> {
    const params = { ...request, apiEndpoint: makerBase(request.apiEndpoint) };
    if (isMjImagineModel(request.model)) return generateMjImagineImages(params);
    if (parloGptImageModelIds.includes(request.model)) return generateGptImageBatch(params);
    throw new Error(`callImageBatchApi 不支持此模型: ${request.model}`);
  }

  async submitGeminiImageTask(request: ModelRequest): Promise<GeminiImageAnswer> {
    if (request.model.startsWith('gemini-')) return submitGeminiImageRequest(this.prepare(request));
    throw new Error(`ParloAI 不支持的 Gemini 模型: ${request.model}`);
  }

  override pollResult(
    taskId: string,
    apiKey: string,
    apiEndpoint = '',
    onProgress?: OnProgress,
  ): Promise<string> {
    // The id alone decides who polls. The method is called apart from its adapter, so an adapter's
    // `pollResult` can't rely on `this`. It gets the endpoint as given, whereas the image path
    // resolves it with `makerBase`.
    const poll = getAdapterForTask(taskId)?.pollResult;
    if (poll) return poll(taskId, apiKey, apiEndpoint, onProgress);
    return pollImageTask(taskId, apiKey, makerBase(apiEndpoint), { onProgress });
  }
}
