import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { noChoices, type OptionChoices } from '@/console/options/records';
import { builtInFilmFilters, builtInStyles, builtInViewModes } from '@/generation/prompt/builtInOptions';
import type { PromptOption } from '@/generation/prompt/records';
import { createSettingsList } from '@/storage/settingsList';

/** The settings for the look of a result. A key without a choice is missing. */
export interface ParamSettings {
  filmFilter?: string;
  style?: string;
  viewMode?: string;
  /** The index in `viewAngles`; −1 after it was cleared. */
  viewAngle?: number;
}

export interface ParamPreset {
  /** The preset's id: the time of its creation in ms. */
  id: string;
  name: string;
  params: ParamSettings;
}

const none = (name: string): PromptOption => ({ id: '', name, description: '' });

export const filmFilters = [none('无'), ...builtInFilmFilters];
export const styleOptions = [none('无'), ...builtInStyles];
export const viewModes = [none('单一视图'), ...builtInViewModes];

/** The angles of view, in degrees. */
export const viewAngles = [
  { name: '正面视图', rotation: 0, tilt: 0 },
  { name: '侧面视图', rotation: 90, tilt: 0 },
  { name: '背面视图', rotation: 180, tilt: 0 },
  { name: '俯视图', rotation: 0, tilt: -45 },
  { name: '仰视图', rotation: 0, tilt: 45 },
];

/** Sets a choice. An empty id removes it. */
export function setParam<Key extends keyof ParamSettings>(
  params: ParamSettings,
  key: Key,
  value: ParamSettings[Key],
): ParamSettings {
  const { [key]: _, ...others } = params;
  return value === '' || value === undefined ? others : { ...others, [key]: value };
}

const textKeys = ['filmFilter', 'style', 'viewMode'] as const;

function isParams(value: unknown): value is ParamSettings {
  return (
    isRecord(value) &&
    textKeys.every(key => value[key] === undefined || typeof value[key] === 'string') &&
    (value.viewAngle === undefined || typeof value.viewAngle === 'number')
  );
}

const isPreset = (value: unknown): value is ParamPreset =>
  isRecord(value) && typeof value.id === 'string' && typeof value.name === 'string' && isParams(value.params);

export const paramPresets = createSettingsList(settingsKeys.paramPresets, isPreset);

const separator = '，';

const angleOf = (suffix: string): number =>
  viewAngles.findIndex(({ name }) => suffix === name || suffix.endsWith(separator + name));

/** The console's choices in the form of the panel. The angle is known only from the suffix. */
export const paramsOf = ({ filmFilter, style, viewMode, prefixSuffix }: OptionChoices): ParamSettings => ({
  filmFilter,
  style,
  viewMode: viewMode === noChoices.viewMode ? '' : viewMode,
  viewAngle: angleOf(prefixSuffix.suffixPrompt),
});

/** Puts the angle's name at the end of the suffix, in place of an earlier one. */
export function suffixWithAngle(suffix: string, { viewMode, viewAngle = -1 }: ParamSettings): string {
  const earlier = viewAngles[angleOf(suffix)];
  const rest = earlier ? suffix.slice(0, -earlier.name.length).replace(/，$/, '') : suffix;
  const angle = viewMode ? undefined : viewAngles[viewAngle];
  return [rest, angle?.name].filter(Boolean).join(separator);
}
