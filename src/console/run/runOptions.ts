import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import type { OwnLooks, RunOptions } from '@/generation/neighbours';
import { summarizeParams } from '../model/summary';
import { findSlashCommand, useConsoleOptionSources } from '../options/sources/optionSources';
import { clearStaleChoices, pendingFavoritesRefusal } from '../options/sources/staleChoices';
import { useCandidates } from '../references/store';

/** The meaning of the options for any run, also of a node whose card isn't open. */
export function readRunOptions(): RunOptions {
  const sources = useConsoleOptionSources.getState();
  return {
    prompts: sources.mergedPrompts,
    library: useCandidates.getState().libraryAssets,
    favorites: sources.mktFavorites.favorites ?? undefined,
    functionPromptOf: id => findSlashCommand(id ?? null)?.prompt,
    missingLooks: looks => Object.keys(clearStaleChoices(looks, sources)) as (keyof OwnLooks)[],
    describePendingLooks: looks => pendingFavoritesRefusal(looks, sources),
    summarizeParams({ modelId, taskType, counts, config }) {
      const model = getCatalogModel(modelId);
      return model ? summarizeParams({ model, taskType, counts }, config) : '';
    },
  };
}
