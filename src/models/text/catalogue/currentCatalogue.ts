import { configReader } from '@/platform/features/currentConfigs';
import { parseTextModelCatalog } from './parseCatalogue';

/** The text models on offer. */
export const getCurrentTextModelCatalog = configReader('text.models', parseTextModelCatalog);
