import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { TimeoutError, wait } from '@/common/async';
import { collectTask } from '@/generation/families/collectTask';
import { generateImage } from '@/generation/families/image';
import { pickResolution, supportedResolutions } from '@/generation/rules/resolution';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { storeTask } from '@/models/tasks/storedTask';
import type { PortraitTask } from '../records';

/** How long an answer may take that comes with its request. A task has an end of its own, and can be asked for again. */
const longestAnswerMs = 360_000;

export const noKeyMessage = '请先在设置中配置Parlo API Key';

export interface PortraitOrder {
  /** The internal id. */
  model: string;
  prompt: string;
  aspectRatio: string;
  imageSize?: string;
  referenceImages?: string[];
}

export interface PortraitCallbacks {
  /** Models that work on tasks tell theirs before anybody waits for it. */
  onTask(task: PortraitTask): void;
  /** A picture that comes after the wait for it has ended. It is paid for all the same. */
  onLate(url: string): void;
}

function gatewayAccess() {
  const apiKey = getParloApiKey();
  if (!apiKey) throw new Error(noKeyMessage);
  return { apiKey, apiEndpoint: getParloEndpoint() };
}

/** Draws one portrait, which is paid for, and answers its address at the gateway. */
export async function drawPortrait(
  { model: modelId, prompt, aspectRatio, imageSize, referenceImages = [] }: PortraitOrder,
  { onTask, onLate }: PortraitCallbacks,
): Promise<string> {
  const config = getModelConfig(modelId);
  if (!config) throw new Error('所选分组不可用');
  const model = resolveModelRoute(modelId, config, 'parlo').apiModelId;
  const waiting = new AbortController();
  const drawn = generateImage({
    ...gatewayAccess(),
    apiProvider: 'parlo',
    model,
    prompt,
    aspectRatio,
    imageSize: pickResolution(imageSize, supportedResolutions(config.supportedSizes)),
    taskType: referenceImages.length > 0 ? 'IMG2IMG' : 'TXT2IMG',
    resolvedImages: referenceImages,
    onTaskStart(_resultId, taskId, { pollType }) {
      waiting.abort();
      onTask({ ...storeTask(taskId), pollType, model });
    },
  }).finally(() => {
    waiting.abort();
    announceBalanceChange();
  });

  const tooLong = wait(longestAnswerMs, waiting.signal).then(
    () => true,
    () => false,
  );
  if (!(await Promise.race([drawn.then(() => false), tooLong]))) return (await drawn).url;
  void drawn.then(({ url }) => onLate(url)).catch(() => {});
  throw new TimeoutError('生成超时，请重试');
}

/** Waits for a portrait that was ordered before, by this page or an earlier one. */
export async function collectPortrait({ taskId, pollType, model }: PortraitTask): Promise<string> {
  const result = await collectTask(pollType, { ...gatewayAccess(), taskId, model, prompt: '' });
  if (!('media' in result)) throw new Error('图片生成结果格式错误，未返回可用图片地址');
  return result.media.mediaUrl;
}
