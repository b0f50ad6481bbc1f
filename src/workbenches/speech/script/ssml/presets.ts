import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { onSettingChangedElsewhere, settingsKeys } from '@/common/settings';
import { createSettingsList, withItem, writeOrTell } from '@/storage/settingsList';

/** How a page speaks outside SSML mode. */
export interface SpeechBaseParams {
  /** Multipliers from 0.5 to 2. */
  rate: number;
  pitch: number;
  /** 0 to 100; 60 is usual. */
  volume: number;
}

export interface VoicePreset {
  /** The time of its making in ms. */
  id: string;
  name: string;
  icon: string;
  description: string;
  params: SpeechBaseParams & { instructText?: string };
}

export const SPEECH_QUICK_PRESETS: readonly { name: string; params: SpeechBaseParams }[] = [
  { name: '标准', params: { rate: 1, pitch: 1, volume: 60 } },
  { name: '新闻播报', params: { rate: 1.07, pitch: 1, volume: 68 } },
  { name: '有声书', params: { rate: 0.93, pitch: 1, volume: 60 } },
  { name: '睡前故事', params: { rate: 0.81, pitch: 0.93, volume: 42 } },
  { name: '广告促销', params: { rate: 1.23, pitch: 1.07, volume: 80 } },
  { name: '活泼童声', params: { rate: 1.07, pitch: 1.32, volume: 64 } },
];

const isPreset = (value: unknown): value is VoicePreset =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  typeof value.name === 'string' &&
  isRecord(value.params) &&
  [value.params.rate, value.params.pitch, value.params.volume].every(Number.isFinite);

const stored = createSettingsList(settingsKeys.voicePresets, isPreset);

export const useVoicePresets = create(() => ({ presets: stored.read() }));
onSettingChangedElsewhere(settingsKeys.voicePresets, () =>
  useVoicePresets.setState({ presets: stored.read() }),
);

function keep(presets: VoicePreset[]) {
  writeOrTell(stored, presets);
  useVoicePresets.setState({ presets });
}

/** The ways of speaking that the user has saved. */
export const voicePresetService = {
  getAllPresets: (): VoicePreset[] => stored.read(),
  savePreset(name: string, params: VoicePreset['params']): void {
    const preset = {
      id: String(Date.now()),
      name: name.trim(),
      icon: '⚙️',
      description: '自定义预设',
      params,
    };
    keep(withItem(stored.read(), preset));
  },
  removePreset: (id: string): void => keep(stored.read().filter(preset => preset.id !== id)),
};
