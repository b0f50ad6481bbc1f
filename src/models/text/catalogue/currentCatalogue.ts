import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import type { TextModelCatalog } from '@/platform/features/textModels';
import { parseTextModelCatalog } from './parseCatalogue';

let parsed: { from: unknown; catalogue: TextModelCatalog } | undefined;

/** The text models on offer. Each delivered value is read once. */
export function getCurrentTextModelCatalog(): TextModelCatalog {
  const delivered = getCurrentConfigs()['text.models'];
  if (!parsed || parsed.from !== delivered) {
    parsed = { from: delivered, catalogue: parseTextModelCatalog(delivered) };
  }
  return parsed.catalogue;
}
