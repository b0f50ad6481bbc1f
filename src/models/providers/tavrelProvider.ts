import { installationAddresses } from '@/common/installation';
import { productBase } from '../contract/endpoints';
import type { ModelRequest, OnProgress } from '../contract/generationParams';
import { stripTaskScope } from '../contract/taskIds';
import { canonicalModelId } from '../definitions/modelFamilies';
import { generateGeminiImage, submitGeminiImageRequest } from '../image/gemini/geminiImage';
import type { GeminiImageAnswer } from '../image/gemini/parseReply';
import { generateGptImage, generateGptImageBatch } from '../image/gpt/gptImage';
import { pollImageTask } from '../tasks/imageTask';
import { getAdapterForTask, getVideoAdapter } from '../video/registry';
import { sora } from '../video/sora';
import { submitVeoForm } from '../video/veoForm';
import { BaseProvider } from './baseProvider';
import { generateChatImage } from './product/chatImage';
import { generateDrawnImage } from './product/drawTask';
import { pollLegacyVideo } from './product/legacyVideo';
import { generatePlainImage } from './product/plainImage';

/** The scope of old tasks, which no adapter claims. */
const legacyScope = 'veo:';

const gptImageModels = ['gpt-image-1.5-all', 'gpt-image-2', 'gpt-image-2-all'];

/** The product's own gateway, and the way to every video: a video's adapter knows which gateway serves it. */
export class TavrelProvider extends BaseProvider {
  constructor() {
    super({ providerId: 'tavrel', name: 'TavrelAI', baseUrl: installationAddresses().productGateway });
  }

  override normalizeModelName(modelId = ''): string {
    return canonicalModelId(modelId);
  }

  createBaseParams(request: ModelRequest): ModelRequest {
    const model = this.normalizeModelName(request.model);
    return { ...request, model, apiEndpoint: productBase(request.apiEndpoint) };
  }

  /** Submits a video by its internal model id; answers the id of its task. */
  async callVideo(request: ModelRequest): Promise<string> {
    const params = this.createBaseParams(request);
    const { model } = params;
    const adapter = getVideoAdapter(model);
    // A request without an endpoint goes to the gateway of its model, not to the product's.
    if (adapter) return adapter.callApi({ ...params, apiEndpoint: request.apiEndpoint });
    if (model.startsWith('sora-')) return sora.callApi(params);
    if (model.startsWith('veo-')) return submitVeoForm(params, 'veo');
    throw new Error(
      `视频任务的模型 "${model}" 未匹配任何 video adapter。请确认调用方传入的是内部 model id（如 parlo-seedance-2-0），而非 providers[x].apiModelId（apiModelId 的翻译应在 adapter 内部完成）；若该 model id 是新加的，请同步注册到 models/video/registry 的对应 adapter.modelIds。`,
    );
  }

  /** Answers an image's address, or the id of a video's task. */
  async callApi(request: ModelRequest): Promise<string> {
    const params = this.createBaseParams(request);
    const { model } = params;
    if (getVideoAdapter(model) || /^(sora|veo)-/.test(model)) return this.callVideo(request);
    if (model.startsWith('gemini-')) return generateGeminiImage(params);
    if (model.startsWith('grok-') && model.includes('image')) return generateChatImage(params);
    if (/^(qwen|doubao|jimeng|z-image)-/.test(model)) return generatePlainImage(params);
    if (gptImageModels.includes(model)) return generateGptImage(params);
    if (model.startsWith('nano-banana')) return generateDrawnImage(params);
    throw new Error(`不支持的模型: ${model}`);
  }

  async callImageBatchApi(request: ModelRequest): Promise<string[]> {
    const params = this.createBaseParams(request);
    if (gptImageModels.includes(params.model)) return generateGptImageBatch(params);
    throw new Error(`callImageBatchApi 不支持此模型: ${params.model}`);
  }

  async submitGeminiImageTask(request: ModelRequest): Promise<GeminiImageAnswer> {
    const params = this.createBaseParams(request);
    if (params.model.startsWith('gemini-')) return submitGeminiImageRequest(params);
    throw new Error(`不支持的 Gemini 模型: ${params.model}`);
  }

  /** Polls any task that a video or an image request has started, whoever started it. */
  override pollResult(
    taskId: string,
    apiKey: string,
    apiEndpoint = '',
    onProgress?: OnProgress,
  ): Promise<string> {
    const poll = getAdapterForTask(taskId)?.pollResult;
    if (poll) return poll(taskId, apiKey, apiEndpoint, onProgress);
    if (taskId.startsWith(legacyScope)) {
      return pollLegacyVideo(stripTaskScope(taskId), apiKey, apiEndpoint, onProgress);
    }
    return pollImageTask(taskId, apiKey, apiEndpoint, { onProgress });
  }
}
