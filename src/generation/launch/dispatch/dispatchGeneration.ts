import type { GenerationParams } from '@/models/contract/generationParams';
import { getApiModelId } from '@/models/definitions/modelConfigs';
import { generateAudio } from '../../families/audio/generateAudio';
import { generateImage, generateImageBatch } from '../../families/image';
import { generateText } from '../../families/text';
import { generateVideo } from '../../families/video/generateVideo';
import { answerFields } from '../../results/showResults';
import type {
  DispatchDeps,
  DispatchGeneration,
  DispatchRequest,
  RunResult,
} from '../../runner/dispatchContract';
import { generationProgress } from '../../runner/generationProgress';
import { runWithLowCostFallback } from '../../runner/lowCostFallback';
import { specialPriceModelOf } from './lowCostPairs';
import { progressCallbacks, requestParams } from './requestParams';

/** Streamed text reaches the document at most this often: about once a frame. */
const streamWriteMs = 20;

function trackProgress({ resultId, data }: DispatchRequest, kind: 'image' | 'video') {
  generationProgress.begin(resultId, kind, { model: data.apiModel });
  generationProgress.markSent(resultId);
}

/** Stores the order's task under the model of its node, whatever name it had on its way. */
const storeOrder = (
  { persistTaskState }: DispatchDeps,
  { resultId, data, taskType, routedProvider }: DispatchRequest,
): Pick<GenerationParams, 'onTaskStart'> => ({
  onTaskStart: (_, taskId, task) =>
    persistTaskState(resultId, taskId, {
      ...task,
      model: data.apiModel,
      taskType: taskType ?? task.taskType,
      ...(data.mode !== 'AUDIO' && { provider: routedProvider }),
    }),
});

async function runImage(
  deps: DispatchDeps,
  { resultId, routedProvider, isToolRun, data }: DispatchRequest,
  params: GenerationParams,
): Promise<RunResult> {
  const special = isToolRun ? undefined : specialPriceModelOf(data.apiModel);
  const route = special && {
    specialModelName: special.name,
    specialApiModelId: getApiModelId(special, routedProvider),
  };
  const result = await (route
    ? runWithLowCostFallback({
        order: params.order,
        runLow: order => generateImage({ ...params, order }),
        runSpecial: () => generateImage({ ...params, model: route.specialApiModelId }),
        onFallback: (reason, error) => deps.onLowCostFallback(route, reason, error),
        logLabel: resultId,
      })
    : generateImage(params));
  return { media: { mediaUrl: result.url, mediaType: 'image', midjourney: result.midjourneyData } };
}

async function runText(deps: DispatchDeps, request: DispatchRequest): Promise<RunResult> {
  const { actualResultId: nodeId, data } = request;
  let received = '';
  let timer: ReturnType<typeof setTimeout> | undefined;
  function onUpdate(text: string) {
    received = text;
    timer ??= setTimeout(() => {
      timer = undefined;
      deps.updateNodeData(nodeId, answerFields(received, data));
    }, streamWriteMs);
  }
  try {
    const answer = await generateText(requestParams(request), { onUpdate }).finally(() =>
      clearTimeout(timer),
    );
    if (!answer.trim()) throw new Error('模型没有返回内容，请重试');
    return { text: answer };
  } catch (error) {
    // Half an answer must not be taken for the prompt of the retry.
    deps.updateNodeData(nodeId, { prompt: data.prompt, sentPrompt: undefined, textOrigin: undefined });
    throw error;
  }
}

export const dispatchGenerationByMode: DispatchGeneration = async (deps, request) => {
  const { mode, batchImageCount, resultId } = request;
  deps.beginLoadingState(resultId);
  if (mode === 'IMAGE' || mode === 'VIDEO') trackProgress(request, mode === 'IMAGE' ? 'image' : 'video');

  if (mode === 'TEXT') return runText(deps, request);
  const params = { ...requestParams(request), ...progressCallbacks(resultId), ...storeOrder(deps, request) };
  if (mode === 'VIDEO') return { media: { mediaUrl: (await generateVideo(params)).url, mediaType: 'video' } };
  if (mode === 'AUDIO') return { sound: await generateAudio(params) };
  return batchImageCount
    ? { images: (await generateImageBatch(params, batchImageCount)).urls }
    : runImage(deps, request, params);
};
