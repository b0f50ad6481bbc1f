import { createLog } from '@/common/log';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { listLayerSplitModels, nativeSplitModelId } from '@/generation/catalogue/groups/imageModelLists';
import { refuseMissingKey } from '@/generation/launch/missingKey';
import { routeRun } from '@/generation/runner/modelAccess';
import { toast } from '@/kit/dialogs/toast';
import type { ProviderId } from '@/models/contract/modelConfig';
import { getModelConfig } from '@/models/definitions/modelConfigs';

const log = createLog('layerSplit');

/** The model that splits, and the provider that it is reached through. */
export interface LayerSplitChannel {
  modelId: string;
  /** The model's name at the gateway. */
  apiModelId: string;
  apiProvider: ProviderId;
  /** Whether the model takes a picture apart by itself. Others can only paint. */
  supportsNativeSplit: boolean;
  /** Whether the user pays through an account of his own with another service. */
  isOwnKey: boolean;
}

/** The key and address that pay for a request, of the account that is logged in now. */
export function accessOf({ modelId }: LayerSplitChannel) {
  const { apiKey, apiEndpoint } = routeRun(modelId, 'IMAGE').used;
  return { apiKey, apiEndpoint };
}

/**
 * The model that splits: the user's choice while it is on offer, else the one made for splitting, else the first.
 * Nothing when none is on offer.
 */
export function layerSplitModelId(): string | undefined {
  const offered = listLayerSplitModels().map(({ id }) => id);
  const wanted = readSetting(settingsKeys.layerSplitModel);
  return offered.find(id => id === wanted) ?? offered.find(id => id === nativeSplitModelId) ?? offered[0];
}

/** The model whose price is shown. */
export const pricedSplitModelId = (): string => layerSplitModelId() ?? nativeSplitModelId;

/** The sizes that layers can be made in. */
export const layerSplitSizes = ['1K', '2K'] as const;

export const readLayerSplitSize = (): string =>
  layerSplitSizes.find(size => size === readSetting(settingsKeys.layerSplitSize)) ?? '2K';

export const writeLayerSplitSize = (size: string) => writeSetting(settingsKeys.layerSplitSize, size);

/**
 * The channel for a run; nothing when no run can start, which the user is told. A resumed run needs no key yet: it
 * waits for its account.
 */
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
