import { getApiModelId } from '@/models/definitions/modelConfigs';
import { generateAudio } from '../../families/audio/generateAudio';
import { generateImage, generateImageBatch } from '../../families/image';
import { generateText } from '../../families/text';
import { generateVideo } from '../../families/video/generateVideo';
import type { RunNodeData } from '../../records';
import { clearedErrorFields } from '../../results/errors';
import type {
  DispatchDeps,
  DispatchedMedia,
  DispatchGeneration,
  DispatchRequest,
} from '../../runner/dispatchContract';
import { aggregateSubtaskResults } from '../../runner/fanOut';
import { generationProgress } from '../../runner/generationProgress';
import { runWithLowCostFallback } from '../../runner/lowCostFallback';
import { slotResultId } from '../../runner/resultIds';
import { specialPriceModelOf } from './lowCostPairs';
import { audioParams, imageParams, progressCallbacks, textParams, videoParams } from './requestParams';

const succeeded = { ...clearedErrorFields, status: 'success', progress: 100 };

/** Streamed text reaches the document at most this often: about once a frame. */
const streamWriteMs = 20;

function trackProgress({ resultId, data }: DispatchRequest, kind: 'image' | 'video') {
  generationProgress.begin(resultId, kind, { model: data.apiModel });
  generationProgress.markSent(resultId);
}

async function runImage(deps: DispatchDeps, request: DispatchRequest): Promise<DispatchedMedia> {
  const { resultId, routedProvider } = request;
  const params = { ...imageParams(request), ...progressCallbacks(resultId) };
  const special = request.isToolRun ? undefined : specialPriceModelOf(request.data.apiModel);
  const route = special && {
    specialModelName: special.name,
    specialApiModelId: getApiModelId(special, routedProvider),
  };
  const result = await (route
    ? runWithLowCostFallback({
        runLow(onAccepted, isAbandoned) {
          const callbacks = progressCallbacks(resultId, isAbandoned);
          const onSubmitted = () => {
            onAccepted();
            callbacks.onSubmitted();
          };
          return generateImage({ ...params, ...callbacks, onSubmitted });
        },
        runSpecial: () => generateImage({ ...params, model: route.specialApiModelId }),
        onFallback: (reason, outcome) => deps.onLowCostFallback(route, reason, outcome),
        logLabel: resultId,
      })
    : generateImage(params));
  return { mediaUrl: result.url, mediaType: 'image', midjourney: result.midjourneyData };
}

async function runImageBatch(deps: DispatchDeps, request: DispatchRequest, count: number) {
  const { actualResultId: nodeId, resultId, data, effectiveImageApiKey } = request;
  const { urls } = await generateImageBatch(
    { ...imageParams(request), ...progressCallbacks(resultId) },
    count,
  );
  if (urls.length === 0) throw new Error('所有图片生成失败');
  await Promise.all(
    urls.map((url, index) =>
      deps.handleTaskResult(slotResultId(nodeId, index), url, 'image', data, effectiveImageApiKey),
    ),
  );
  const slots = urls.map((url, index) => ({ index, url }));
  deps.updateNodeData(nodeId, aggregateSubtaskResults(slots, count));
}

async function runVideo(deps: DispatchDeps, request: DispatchRequest): Promise<DispatchedMedia> {
  const callbacks = progressCallbacks(request.resultId);
  const { url } = await generateVideo({
    ...videoParams(request),
    ...callbacks,
    onTaskStart(resultId, taskId, task) {
      callbacks.onSubmitted();
      deps.persistTaskState(resultId, taskId, task);
    },
  });
  return { mediaUrl: url, mediaType: 'video' };
}

/** The answer takes the prompt's place in the node. What was sent stays beside it, for the next run. */
function answerFields(answer: string, { prompt }: RunNodeData) {
  return { prompt: answer, sentPrompt: prompt, textOrigin: 'ai' };
}

async function runText(deps: DispatchDeps, request: DispatchRequest) {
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
    const answer = await generateText(textParams(request), { onUpdate }).finally(() => clearTimeout(timer));
    if (!answer.trim()) throw new Error('模型没有返回内容，请重试');
    deps.updateNodeData(nodeId, { ...succeeded, ...answerFields(answer, data) });
  } catch (error) {
    // Half an answer must not be taken for the prompt of the retry.
    deps.updateNodeData(nodeId, { prompt: data.prompt, sentPrompt: undefined, textOrigin: undefined });
    throw error;
  }
}

async function runAudio(deps: DispatchDeps, request: DispatchRequest) {
  const { actualResultId: nodeId, resultId, data } = request;
  const result = await generateAudio({ ...audioParams(request), ...progressCallbacks(resultId) });
  const finished = { ...succeeded, audioTitle: result.title, audioTaskId: result.taskId };
  if (result.kind === 'lyrics') {
    deps.updateNodeData(nodeId, { ...finished, ...answerFields(result.text ?? '', data), mode: 'TEXT' });
    return;
  }
  if (!result.audioUrl) throw new Error('音频生成完成，但未返回音频地址');
  deps.updateNodeData(nodeId, {
    ...finished,
    audio: result.audioUrl,
    audioCover: result.coverUrl,
    audioDuration: result.duration,
    audioLyrics: result.lyrics,
    audioTrackId: result.trackId,
  });
  await deps.persistAudioToNode(nodeId, result.audioUrl);
}

export const dispatchGenerationByMode: DispatchGeneration = async (deps, request) => {
  const { mode, batchImageCount } = request;
  deps.beginLoadingState(request.resultId);
  if (mode === 'IMAGE' || mode === 'VIDEO') trackProgress(request, mode === 'IMAGE' ? 'image' : 'video');

  if (mode === 'VIDEO') return runVideo(deps, request);
  if (mode === 'TEXT') await runText(deps, request);
  else if (mode === 'AUDIO') await runAudio(deps, request);
  else if (batchImageCount) await runImageBatch(deps, request, batchImageCount);
  else return runImage(deps, request);
  request.markTerminalStateWritten();
  return undefined;
};
