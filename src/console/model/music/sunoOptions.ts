import type { AudioSettings } from '@/models/contract/generationConfig';
import { clipText } from '../../options/clipText';

export const sunoModes = [
  { value: 'inspiration', label: '灵感' },
  { value: 'custom', label: '自定义' },
  { value: 'continue', label: '续写' },
] as const;

/** The version with which each mode starts. */
export const sunoModeDefaults = { inspiration: 'chirp-v3-0', custom: 'chirp-v4', continue: 'chirp-v4' };

export const sunoVersions = Object.entries({
  'chirp-v3-0': 'v3',
  'chirp-v3-5': 'v3.5',
  'chirp-v4': 'v4',
  'chirp-auk': 'v4.5',
  'chirp-v5': 'v5',
}).map(([value, label]) => ({ value, label, title: value }));

const longestName = 12;

export function summarizeSunoParams(settings: AudioSettings): string[] {
  const { sunoMode, sunoMv, sunoInstrumental, sunoTitle, sunoTags, sunoContinueAt } = settings;
  const mode = sunoModes.find(({ value }) => value === sunoMode);
  const version = sunoVersions.find(({ value }) => value === sunoMv);
  const isNamed = sunoMode !== 'inspiration';
  return [
    mode?.label,
    version?.label,
    sunoInstrumental && '纯音乐',
    isNamed && sunoTitle.trim() && `《${clipText(sunoTitle.trim(), longestName)}》`,
    isNamed && clipText(sunoTags.trim(), longestName),
    sunoMode === 'continue' && sunoContinueAt > 0 && `从第 ${sunoContinueAt} 秒`,
  ].flatMap(part => part || []);
}
