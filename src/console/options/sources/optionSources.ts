import { create } from 'zustand';
import { onSettingChangedElsewhere, settingsKeys } from '@/common/settings';
import { together } from '@/common/together';
import type { PromptTables } from '@/generation/prompt/records';
import type { CustomOption } from '@/storage/presets/customOptions';
import { customOptionsManager } from '@/storage/services';
import { type SlashCommand, toSlashCommands } from '../../prompt/commands/slashCommands';
import type { DockPresetsSnapshot } from '../dock/dockPresets';
import { dockPresetsStore } from '../dock/dockPresetsStore';
import { followPlazaFavorites, usePlazaFavorites } from '../favorites/plazaFavorites';
import type { FavoritesState } from '../favorites/rules';
import { mergePromptTables } from './mergedPrompts';

export interface OptionSources {
  dockPresets: DockPresetsSnapshot;
  /** Null until they have been read. */
  customOptions: CustomOption[] | null;
  mktFavorites: FavoritesState;
  /** The prompts of all options, as a run takes them. */
  mergedPrompts: PromptTables;
  slashCommands: SlashCommand[];
}

function gather(customOptions: OptionSources['customOptions']): OptionSources {
  const dockPresets = dockPresetsStore.getSnapshot();
  const mktFavorites = usePlazaFavorites.getState();
  return {
    dockPresets,
    customOptions,
    mktFavorites,
    mergedPrompts: mergePromptTables(dockPresets, customOptionsManager, mktFavorites.grouped),
    slashCommands: toSlashCommands(dockPresets.function.options, dockPresets.function.prompts),
  };
}

/** Every option that can be chosen and what it means, for the console and the cards alike. */
export const useConsoleOptionSources = create(() => gather(null));

const rebuild = () => useConsoleOptionSources.setState(({ customOptions }) => gather(customOptions));

/** Reads the user's custom presets anew. Whoever changes them calls this. */
export async function bumpCustomOptions(): Promise<void> {
  await customOptionsManager.hydrate();
  useConsoleOptionSources.setState(gather(customOptionsManager.readAll()));
}

export const findSlashCommand = (id: string | null): SlashCommand | undefined =>
  useConsoleOptionSources.getState().slashCommands.find(command => command.id === id);

/** Loads the three sources and follows them. Answers how to stop. */
export function startOptionSources(): () => void {
  // The presets were read for the last project, and may lack one that was made since.
  useConsoleOptionSources.setState(gather(null));
  const stop = together(
    dockPresetsStore.subscribe(rebuild),
    usePlazaFavorites.subscribe(rebuild),
    followPlazaFavorites(),
    // A run would send and pay for the words that a preset had before.
    onSettingChangedElsewhere(settingsKeys.customOptions, () => void bumpCustomOptions()),
  );
  void dockPresetsStore.ensureLoaded();
  void bumpCustomOptions();
  return stop;
}
