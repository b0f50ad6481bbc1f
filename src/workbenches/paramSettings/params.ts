import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { noChoices, type OptionChoices } from '@/console/options/records';
import { builtInFilmFilters, builtInStyles, builtInViewModes } from '@/generation/prompt/builtInOptions';
import type { PromptOption } from '@/generation/prompt/records';
import { createSettingsList } from '@/storage/settingsList';

/** What acts on the look of a result. A key without a choice is absent. */
export interface ParamSettings {
  filmFilter?: string;
  style?: string;
  viewMode?: string;
  /** A place in `viewAngles`; −1 once it has been cleared. */
  viewAngle?: number;
}

export interface ParamPreset {
  /** The time of its making in ms. */
  id: string;
  name: string;
  params: ParamSettings;
}

const none = (name: string): PromptOption => ({ id: '', name, description: '' });

export const filmFilters = [none('无'), ...builtInFilmFilters];
export const styleOptions = [none('无'), ...builtInStyles];
export const viewModes = [none('单一视图'), ...builtInViewModes];

/** In degrees. */
export const viewAngles = [
  { name: '正面视图', rotation: 0, tilt: 0 },
  { name: '侧面视图', rotation: 90, tilt: 0 },
  { name: '背面视图', rotation: 180, tilt: 0 },
  { name: '俯视图', rotation: 0, tilt: -45 },
  { name: '仰视图', rotation: 0, tilt: 45 },
];

/** An empty id chooses nothing. */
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

/** What the console has chosen, as the panel shows it. An angle is told by the suffix alone. */
export const paramsOf = ({ filmFilter, style, viewMode, prefixSuffix }: OptionChoices): ParamSettings => ({
  filmFilter,
  style,
  viewMode: viewMode === noChoices.viewMode ? '' : viewMode,
  viewAngle: angleOf(prefixSuffix.suffixPrompt),
});

/** The suffix with the angle's name at its end, in the place of an earlier one. */
export function suffixWithAngle(suffix: string, { viewMode, viewAngle = -1 }: ParamSettings): string {
  const earlier = viewAngles[angleOf(suffix)];
  const rest = earlier ? suffix.slice(0, -earlier.name.length).replace(/，$/, '') : suffix;
  const angle = viewMode ? undefined : viewAngles[viewAngle];
  return [rest, angle?.name].filter(Boolean).join(separator);
}
