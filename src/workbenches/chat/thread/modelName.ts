import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { findTextModel } from '@/models/text/catalogue/models';

/** A model's name; its id if the model is no longer on offer. */
export const modelNameOf = (modelId: string): string =>
  findTextModel(getCurrentTextModelCatalog(), modelId)?.name || modelId;
