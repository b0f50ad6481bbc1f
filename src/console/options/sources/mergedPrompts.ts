/*
 * Merges shipped presets, custom presets and favourites into the lookup tables for prompts, names
 * and template ids, and answers questions about a chosen id from them. The tables are built anew
 * on each call, so callers must merge again after a source changes.
 */
import type { PromptTables } from '@/generation/prompt/records';
import { lookUpOption } from '@/generation/prompt/stylePrompt';
import type { CustomOptionsManager } from '@/storage/presets/customOptions';
import { cameraPromptTables } from '../camera/cameraOptions';
import type { DockPresetsSnapshot } from '../dock/dockPresets';
import { type PresetModule, presetFields, presetModules } from '../dock/modules';
import { favoriteMap, type GroupedFavorites } from '../favorites/rules';

/**
 * The first part of the table keys: `style` fills STYLE_PROMPTS, STYLE_NAMES and
 * STYLE_TEMPLATE_IDS.
 */
const tablePrefixes = { filter: 'FILM_FILTER', style: 'STYLE', function: 'VIEW_MODE' } as const;

type CustomMaps = Pick<CustomOptionsManager, 'getPromptMapSync' | 'getNameMapSync' | 'getTemplateIdMapSync'>;

/** The prompt of every option. Under the same id, a favourite beats a custom preset, and that beats a shipped one. */
export function mergePromptTables(
  dockPresets: DockPresetsSnapshot,
  custom: CustomMaps,
  grouped: GroupedFavorites | null,
): PromptTables {
  const tables: PromptTables = { ...cameraPromptTables, VIEW_MODES: dockPresets.function.options };
  for (const module of presetModules) {
    const { prompts, names } = dockPresets[module];
    const category = presetFields[module];
    // Without loaded favourites, the shipped and custom presets still work.
    const favorites = grouped?.[module] ?? [];
    const prefix = tablePrefixes[module];
    // Later spreads win. A favourite whose prompt is missing adds no entry, so a preset with the
    // same id keeps its prompt.
    tables[`${prefix}_PROMPTS`] = {
      ...prompts,
      ...custom.getPromptMapSync(category),
      ...favoriteMap(favorites, 'prompt'),
    };
    tables[`${prefix}_NAMES`] = {
      ...names,
      ...custom.getNameMapSync(category),
      ...favoriteMap(favorites, 'title'),
    };
    tables[`${prefix}_TEMPLATE_IDS`] = {
      ...favoriteMap(favorites, 'template_id'),
      ...custom.getTemplateIdMapSync(category),
    };
  }
  return tables;
}

export const hasPromptFor = (tables: PromptTables, module: PresetModule, id: string): boolean =>
  lookUpOption(tables[`${tablePrefixes[module]}_PROMPTS`], id) !== undefined;

/**
 * Falls back to the id itself, for instance while the favourite it belongs to hasn't been loaded.
 */
export const nameOfChoice = (tables: PromptTables, module: PresetModule, id: string): string =>
  lookUpOption(tables[`${tablePrefixes[module]}_NAMES`], id) ?? id;
