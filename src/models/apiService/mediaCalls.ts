import type { GeminiImageAnswer } from '../image/gemini/parseReply';
import type { ImageRequest } from '../image/imageRequest';
import type { MidjourneyAction, MidjourneyTaskResult } from '../providers/midjourneyProvider';
import {
  getProviderForModel,
  midjourneyProvider,
  type ProviderOperations,
  tavrelProvider,
} from '../providers/registry';

const refusals: Partial<Record<keyof ProviderOperations, string>> = {
  callImageBatchApi: '当前 provider 不支持原生批量出图',
};

/** Hands the request to the provider that serves its model. */
function forwardTo<Operation extends keyof ProviderOperations>(operation: Operation) {
  type Answer = Awaited<ReturnType<ProviderOperations[Operation]>>;
  return async (request: ImageRequest): Promise<Answer> => {
    const provider = getProviderForModel(request.model, request.apiProvider);
    const call = provider[operation] as ((request: ImageRequest) => Promise<Answer>) | undefined;
    if (!call) throw new Error(refusals[operation] ?? `${provider.name} 不支持此操作，请更换模型`);
    return call.call(provider, request);
  };
}

const callApi = forwardTo('callApi');
const startKlingTask = forwardTo('startKlingTask');

async function submitGeminiImageTask(request: ImageRequest): Promise<GeminiImageAnswer> {
  const provider = getProviderForModel(request.model, request.apiProvider);
  return (await provider.submitGeminiImageTask?.(request)) ?? { imageUrl: await callApi(request) };
}

type PollTask = typeof tavrelProvider.pollResult;

const pollResult: PollTask = (...task) => tavrelProvider.pollResult(...task);

/** Images and videos. A video's task is asked for by its id, which tells who made it. */
export const mediaCalls = {
  generateImage: callApi,
  startNanoBananaTask: callApi,
  startGptImageBatchTask: forwardTo('callImageBatchApi'),
  generateGeminiImage: callApi,
  startGeminiImageTask: callApi,
  submitGeminiImageTask,
  generateQwenImage: callApi,
  startQwenImageEditTask: callApi,
  generateTavrelChatImage: callApi,
  startTavrelChatImageTask: callApi,
  generateMidjourneyImageWithButtons: (request: ImageRequest): Promise<MidjourneyTaskResult> =>
    midjourneyProvider.callApiWithButtons(request),
  submitMidjourneyAction: (action: MidjourneyAction): Promise<string> =>
    midjourneyProvider.callAction(action),

  generateSoraVideo: (request: ImageRequest) => callApi({ ...request, model: 'sora-2' }),
  startTavrelVideoTask: (request: ImageRequest) => tavrelProvider.callVideo(request),
  generateVeoVideo: callApi,
  generateGrokVideo: callApi,
  generateWanVideo: callApi,
  generateMiniMaxHailuo: callApi,
  generateKlingLipSync: callApi,
  startKlingLipSyncTask: callApi,
  generateKlingVideo: startKlingTask,
  startKlingImage2VideoTask: startKlingTask,
  startKlingText2VideoTask: forwardTo('startKlingText2VideoTask'),
  startKlingOmniTask: forwardTo('startKlingOmniTask'),

  pollResult,
  pollTavrelVideoResult: pollResult,
  pollGrokVideoResult: pollResult,
  pollKlingText2VideoResult: tavrelProvider.pollKlingText2VideoResult,
  pollKlingImage2VideoResult: tavrelProvider.pollKlingImage2VideoResult,
  pollKlingOmniResult: tavrelProvider.pollKlingOmniResult,
};
