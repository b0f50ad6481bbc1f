import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { getModelTaskTypeLabel } from '@/generation/rules/taskTypeLabels';

/** The end of a name tells its version, so the middle goes. */
export const shortModelName = (name: string): string =>
  name.length > 19 ? `${name.slice(0, 12)}…${name.slice(-6)}` : name;

/** What these models can do between them. */
export function describeTasks(modelIds: readonly string[]): string {
  const labels = modelIds.flatMap(
    modelId =>
      getCatalogModel(modelId)?.capabilities.map(type => getModelTaskTypeLabel(type, { modelId })) ?? [],
  );
  return [...new Set(labels)].join(' · ');
}
