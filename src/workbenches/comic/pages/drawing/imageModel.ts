import {
  type ImageModelOption,
  listImageModelOptions,
  pickDefaultImageModel,
  resolveParloApiModelId,
} from '@/generation/catalogue/groups/imageModelLists';
import { supportedParloModelIds } from '@/models/definitions/makerChannel';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { isMjImagineModel } from '@/models/image/midjourney/mjImagine';
import type { ComicProject } from '../../records';

const can = (modelId: string, taskType: 'TXT2IMG' | 'IMG2IMG') =>
  getModelConfig(modelId)?.capabilities?.includes(taskType) ?? false;

/** The models that can draw a page: one picture, from words. */
export const listComicImageModels = (): ImageModelOption[] =>
  listImageModelOptions().filter(({ modelId }) => {
    const apiModelId = resolveParloApiModelId(modelId);
    return can(modelId, 'TXT2IMG') && supportedParloModelIds.has(apiModelId) && !isMjImagineModel(apiModelId);
  });

/** The model that draws this comic, as the studio names it. */
export const chosenImageModel = ({ settings }: Pick<ComicProject, 'settings'>) =>
  pickDefaultImageModel(settings.imageModelId, listComicImageModels());

/** The model that draws this comic, as the gateway names it. */
export const comicImageModel = (comic: Pick<ComicProject, 'settings'>): string =>
  resolveParloApiModelId(chosenImageModel(comic));

export const takesReferences = (comic: Pick<ComicProject, 'settings'>): boolean =>
  can(chosenImageModel(comic), 'IMG2IMG');
