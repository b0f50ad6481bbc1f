import {
  type ImageModelOption,
  listImageModelOptions,
  pickDefaultImageModel,
} from '@/generation/catalogue/groups/imageModelLists';
import { getModelConfig } from '@/models/definitions/modelConfigs';

/** The models that can draw a cover: from words alone. */
export const listCoverImageModels = (): ImageModelOption[] =>
  listImageModelOptions().filter(({ modelId }) => getModelConfig(modelId)?.capabilities?.includes('TXT2IMG'));

/** The wanted model while it is on offer, else the usual one. */
export const coverImageModel = (wanted?: string): string =>
  pickDefaultImageModel(wanted, listCoverImageModels());
