/*
 * Lays the back end's rows over the shipped filters, styles and functions, and gives each module a
 * list of options with tables of prompts and names. Raw answers go through
 * `sanitizeDockPresetRows` first, so the merge can rely on the types. `buildDockPresetsSnapshot`
 * then hands each module its own rows, and `isDisabledDockSelection` compares list and table to
 * recognise a withdrawn choice.
 */
import { isRecord } from '@/common/isRecord';
import { builtInFilmFilters, builtInStyles, builtInViewModes } from '@/generation/prompt/builtInOptions';
import type { PromptOption } from '@/generation/prompt/records';
import { isEmptyPresetId, isPresetModule, type PresetModule } from './modules';

/** How the back end changes a shipped preset, or adds one. Null is "not given". */
export interface DockPresetRow {
  module: PresetModule;
  preset_id: string;
  name: string | null;
  description: string | null;
  prompt: string | null;
  image_url: string | null;
  enabled: boolean;
  /** Counts when above 0. */
  sort: number;
  /**
   * Only decides whether a row may add a preset. A row with a shipped preset's id changes that
   * preset whatever this says.
   */
  is_builtin: boolean;
}

export interface PresetOption extends PromptOption {
  prompt?: string;
  imageUrl?: string;
}

/** A withdrawn preset leaves `options` and stays in the tables. */
export interface DockPresetSet {
  options: PresetOption[];
  prompts: Record<string, string>;
  names: Record<string, string>;
}

export type DockPresetsSnapshot = Record<PresetModule, DockPresetSet>;

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

export function sanitizeDockPresetRows(rows: unknown): DockPresetRow[] {
  if (!Array.isArray(rows)) return [];
  return rows.filter(isRecord).flatMap(({ module, preset_id, ...row }) => {
    // A row that can't be placed is dropped alone; the others still count.
    if (!isPresetModule(module) || typeof preset_id !== 'string' || !preset_id) return [];
    // A missing `enabled` means enabled, as only `false` and 0 withdraw a preset. `is_builtin` is
    // the reverse and needs `true` or 1. A `sort` of '2' becomes 2, and one that is no number
    // becomes 0, which means no place of its own.
    return {
      module,
      preset_id,
      name: textOrNull(row.name),
      description: textOrNull(row.description),
      prompt: textOrNull(row.prompt),
      image_url: textOrNull(row.image_url),
      enabled: row.enabled !== false && row.enabled !== 0,
      sort: Number(row.sort) || 0,
      is_builtin: row.is_builtin === true || row.is_builtin === 1,
    };
  });
}

/** Added presets without a place of their own follow all shipped ones. */
const addedSortBase = 10_000;

/** The option with what its row says, and where it stands. */
function entryOf(option: PresetOption, place: number, row?: DockPresetRow) {
  // Names and descriptions give way only to null, so an empty one from the row holds. An empty
  // prompt keeps the option's own. A preset at place 1 moves to 9 with a `sort` of 9, and stays at
  // 1 with 0.
  return {
    option: {
      id: option.id,
      name: row?.name ?? option.name,
      description: row?.description ?? option.description,
      prompt: row?.prompt || option.prompt,
      ...(row?.image_url && { imageUrl: row.image_url }),
    },
    enabled: row?.enabled ?? true,
    sort: row && row.sort > 0 ? row.sort : place,
  };
}

export function mergeDockPresets(
  builtIns: readonly PresetOption[],
  rows: readonly DockPresetRow[],
): DockPresetSet {
  const rowsById = new Map(rows.map(row => [row.preset_id, row]));
  // Places count from 1 without the empty preset, so a row's `sort` of 2 means level with the
  // second shipped one.
  const shipped = builtIns
    .filter(({ id }) => !isEmptyPresetId(id))
    .map((option, index) => entryOf(option, index + 1, rowsById.get(option.id)));
  // The option starts out blank, so the row must bring both name and prompt. The first one added
  // gets place 10,001.
  const added = rows
    .filter(row => !row.is_builtin && row.name && row.prompt && !isEmptyPresetId(row.preset_id))
    .map((row, index) =>
      entryOf({ id: row.preset_id, name: '', description: '' }, addedSortBase + index + 1, row),
    );
  // An id that comes twice is listed once: two cards would be chosen together.
  const entries = [...new Map([...shipped, ...added].map(entry => [entry.option.id, entry])).values()];
  // Sorting is stable: with shipped `b` at place 2 and an added `x` with `sort` 2, `b` stays in
  // front. An added preset that reuses a shipped id has replaced its entry, place included, and so
  // moves behind the shipped ones.
  const listed = entries.filter(({ enabled }) => enabled).sort((a, b) => a.sort - b.sort);
  // Reads `entries` and not `listed`, so withdrawn presets can still be looked up.
  const tableOf = (field: 'prompt' | 'name') =>
    Object.fromEntries(entries.map(({ option }) => [option.id, option[field] ?? '']));
  // The empty preset comes straight from the shipped list, so no row can change, move or withdraw
  // it.
  return {
    options: [...builtIns.filter(({ id }) => isEmptyPresetId(id)), ...listed.map(({ option }) => option)],
    prompts: tableOf('prompt'),
    names: tableOf('name'),
  };
}

export function buildDockPresetsSnapshot(rows: readonly DockPresetRow[]): DockPresetsSnapshot {
  // Shipped options carry their prompt words in `description`, which is copied to `prompt` before
  // a row may replace either.
  const setOf = (module: PresetModule, none: PresetOption, shipped: readonly PromptOption[]) =>
    mergeDockPresets(
      [none, ...shipped.map(option => ({ ...option, prompt: option.description }))],
      rows.filter(row => row.module === module),
    );
  return {
    filter: setOf('filter', { id: '', name: '无', description: '不使用滤镜' }, builtInFilmFilters),
    style: setOf('style', { id: '', name: '无', description: '不指定风格' }, builtInStyles),
    function: setOf(
      'function',
      { id: 'none', name: '单一视图', description: '不附加功能' },
      builtInViewModes,
    ),
  };
}

/** The back end has withdrawn the chosen preset. */
export const isDisabledDockSelection = ({ names, options }: DockPresetSet, id: string): boolean =>
  Object.hasOwn(names, id) && !options.some(option => option.id === id);
