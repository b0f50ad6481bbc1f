import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { getModelTaskTypeLabel } from '@/generation/rules/taskTypeLabels';

/** The end of a name tells its version, so the middle goes. */
export const shortModelName = (name: string): string =>
  name.length > 19 ? `${name.slice(0, 12)}…${name.slice(-6)}` : name;

/** The names of all tasks that at least one of the models can do. */
export function describeTasks(modelIds: readonly string[]): string {
  const labels = modelIds.flatMap(
    modelId =>
      getCatalogModel(modelId)?.capabilities.map(type => getModelTaskTypeLabel(type, { modelId })) ?? [],
  );
  return [...new Set(labels)].join(' · ');
}
