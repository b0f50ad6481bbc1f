import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { findTextModel } from '@/models/text/catalogue/models';

/** A model that is no longer on offer is known by its id only. */
export const modelNameOf = (modelId: string): string =>
  findTextModel(getCurrentTextModelCatalog(), modelId)?.name || modelId;
