import { findModelConfig, getApiModelId, MODEL_CONFIGS } from './modelConfigs';
import { idsOfModel } from './modelFamilies';

/** The models that the maker's gateway serves: by internal ids, and by the gateway's names, which image runs carry. */
export const supportedParloModelIds: ReadonlySet<string> = new Set(
  Object.values(MODEL_CONFIGS)
    .filter(({ providers }) => providers?.parlo)
    .flatMap(config => [...idsOfModel(config.id), getApiModelId(config, 'parlo')]),
);

/** The image size that the gateway takes for a model; nothing where it takes none. */
export function parloImageSizeFor(modelId: string, asked: string | undefined): string | undefined {
  const { supportedSizes = [], defaultSize } = findModelConfig(modelId) ?? {};
  const size = asked?.trim().toUpperCase();
  return supportedSizes.find(supported => supported.toUpperCase() === size) ?? defaultSize;
}
