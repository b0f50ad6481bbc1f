import { customPresetPrefix } from '@/generation/prompt/stylePrompt';
import { isDisabledDockSelection } from '../dock/dockPresets';
import { isEmptyPresetId, type PresetModule, presetFields, presetModules } from '../dock/modules';
import { noChoices, type OptionChoices } from '../records';
import { hasPromptFor } from './mergedPrompts';
import type { OptionSources } from './optionSources';

type PresetChoices = Pick<OptionChoices, 'filmFilter' | 'style' | 'viewMode'>;

const awaitsFavorites = ({ mktFavorites }: OptionSources) => mktFavorites.enabled && !mktFavorites.favorites;

/**
 * The change that takes back every choice whose option is withdrawn, deleted or unknown, as one from another user's
 * recipe. No card would show such a choice, and its id would enter the prompt.
 */
export function clearStaleChoices(choices: PresetChoices, sources: OptionSources): Partial<PresetChoices> {
  function isStale(module: PresetModule, id: string): boolean {
    if (isDisabledDockSelection(sources.dockPresets[module], id)) return true;
    if (isEmptyPresetId(id) || hasPromptFor(sources.mergedPrompts, module, id)) return false;
    return id.startsWith(customPresetPrefix) ? sources.customOptions !== null : !awaitsFavorites(sources);
  }
  const stale = presetModules.filter(module => isStale(module, choices[presetFields[module]]));
  return Object.fromEntries(
    stale.map(module => presetFields[module]).map(field => [field, noChoices[field]]),
  );
}

/** Why a run has to wait: a choice may be a favourite whose words aren't here. Nothing when it can start. */
export function pendingFavoritesRefusal(
  { functionPrompt, ...choices }: PresetChoices & { functionPrompt?: string },
  sources: OptionSources,
): string | undefined {
  if (!awaitsFavorites(sources)) return undefined;
  const lacksWords = presetModules.some(module => {
    const id = choices[presetFields[module]];
    const isSent = !isEmptyPresetId(id) && !(module === 'function' && functionPrompt);
    return isSent && !hasPromptFor(sources.mergedPrompts, module, id);
  });
  if (!lacksWords) return undefined;
  return sources.mktFavorites.error
    ? '收藏列表加载失败，请在面板「收藏」页签重试后再运行'
    : '已选的收藏项尚未加载完成，请稍后再运行';
}
