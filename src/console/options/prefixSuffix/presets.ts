import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { onSettingChangedElsewhere, settingsKeys } from '@/common/settings';
import type { PrefixSuffix } from '@/generation/prompt/records';
import { createSettingsList, withItem } from '@/storage/settingsList';
import { clipText } from '../clipText';

export interface PrefixSuffixPreset {
  /** The time of its making in ms. */
  id: string;
  name: string;
  prefix: string;
  suffix: string;
}

const isPreset = (value: unknown): value is PrefixSuffixPreset =>
  isRecord(value) && ['id', 'name', 'prefix', 'suffix'].every(field => typeof value[field] === 'string');

const stored = createSettingsList(settingsKeys.prefixSuffixPresets, isPreset);

/** The console and all cards share one list: copies of their own would write over each other. */
export const usePrefixSuffixPresets = create(() => ({ presets: stored.read() }));
onSettingChangedElsewhere(settingsKeys.prefixSuffixPresets, () =>
  usePrefixSuffixPresets.setState({ presets: stored.read() }),
);

/** False when the change lasts only as long as the page. */
function write(presets: PrefixSuffixPreset[]): boolean {
  usePrefixSuffixPresets.setState({ presets });
  return stored.write(presets);
}

export const savePreset = (preset: PrefixSuffixPreset): boolean => write(withItem(stored.read(), preset));

export const removePreset = (id: string): boolean => write(stored.read().filter(preset => preset.id !== id));

export const pairOf = ({ prefix, suffix }: PrefixSuffixPreset): PrefixSuffix => ({
  prefixPrompt: prefix,
  suffixPrompt: suffix,
});

/** A line for each text that isn't empty. */
export function summarizePair({ prefixPrompt, suffixPrompt }: PrefixSuffix, most = 60): string {
  return [
    prefixPrompt && `前「${clipText(prefixPrompt, most)}」`,
    suffixPrompt && `后「${clipText(suffixPrompt, most)}」`,
  ]
    .filter(Boolean)
    .join('\n');
}

export const summarizePreset = (preset: PrefixSuffixPreset, most?: number): string =>
  summarizePair(pairOf(preset), most) || '（空预设）';
