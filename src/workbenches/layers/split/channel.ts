import { createLog } from '@/common/log';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { listLayerSplitModels, nativeSplitModelId } from '@/generation/catalogue/groups/imageModelLists';
import { refuseMissingKey } from '@/generation/launch/missingKey';
import { routeRun } from '@/generation/runner/modelAccess';
import { toast } from '@/kit/dialogs/toast';
import type { ProviderId } from '@/models/contract/modelConfig';
import { getModelConfig } from '@/models/definitions/modelConfigs';

const log = createLog('layerSplit');

/** Which model does the work, and through whom. */
export interface LayerSplitChannel {
  modelId: string;
  /** As the gateway calls the model. */
  apiModelId: string;
  apiProvider: ProviderId;
  /** The model takes a picture apart by itself. The others can only paint. */
  supportsNativeSplit: boolean;
  /** It is on the bill that the user has with another service. */
  isOwnKey: boolean;
}

/** With what it is paid, by whoever is logged in now. */
export function accessOf({ modelId }: LayerSplitChannel) {
  const { apiKey, apiEndpoint } = routeRun(modelId, 'IMAGE').used;
  return { apiKey, apiEndpoint };
}

/** The user's choice while it is on offer, else the model made for it, else the first; nothing without any. */
export function layerSplitModelId(): string | undefined {
  const offered = listLayerSplitModels().map(({ id }) => id);
  const wanted = readSetting(settingsKeys.layerSplitModel);
  return offered.find(id => id === wanted) ?? offered.find(id => id === nativeSplitModelId) ?? offered[0];
}

/** Whose price is shown. */
export const pricedSplitModelId = (): string => layerSplitModelId() ?? nativeSplitModelId;

/** What layers can be made in. */
export const layerSplitSizes = ['1K', '2K'] as const;

export const readLayerSplitSize = (): string =>
  layerSplitSizes.find(size => size === readSetting(settingsKeys.layerSplitSize)) ?? '2K';

export const writeLayerSplitSize = (size: string) => writeSetting(settingsKeys.layerSplitSize, size);

/** Nothing when no run can start: the user has read why. One that goes on waits for its account. */
export function chooseLayerSplitChannel({
  isResumed = false,
  modelId = layerSplitModelId(),
} = {}): LayerSplitChannel | undefined {
  if (!modelId) {
    toast.error('没有可用于拆分图层的模型，请到「设置 → 模型显示」开启 seedream5.0-pro（官）');
    return undefined;
  }
  if (!getModelConfig(modelId)) {
    toast.error('所选分层生成通道不可用');
    return undefined;
  }
  if (!isResumed && refuseMissingKey(modelId, 'IMAGE')) return undefined;
  const { providerId, apiModelId, keyProvider } = routeRun(modelId, 'IMAGE');
  const supportsNativeSplit = modelId === nativeSplitModelId;
  const native = supportsNativeSplit ? '支持' : `不支持（首选档是 ${nativeSplitModelId}）`;
  log.info(`通道：${providerId} / 档位 ${modelId} → 下发模型 ${apiModelId}｜原生分层 ${native}`);
  return {
    modelId,
    apiModelId,
    apiProvider: providerId,
    supportsNativeSplit,
    isOwnKey: keyProvider !== 'parlo',
  };
}
