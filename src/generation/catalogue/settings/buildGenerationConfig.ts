import type { NodeMode } from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import { seedAudioDefaults } from '@/models/speech/seedAudioFormats';
import type { ConsoleToolbarSettings } from './normalizeSettings';
import { defaultSizes, klingParams, sunoParams } from './paramGroups';
import {
  type ActiveModel,
  advancedParamDefaults,
  getDefaultGenerationParams,
  resolveModelParams,
} from './resolveModelParams';
import type { SavedModelParams } from './savedSettings';
import { ratioFields } from './valuePickers';

export const defaultGenerationConfig: Readonly<GenerationConfig> = {
  count: 1,
  imageSize: defaultSizes.IMAGE,
  videoSize: defaultSizes.VIDEO,
  ...ratioFields('auto'),
  duration: 10,
  seed: -1,
  quality: 'auto',
  ...sunoParams({}),
  ttsVoiceId: 'Wise_Woman',
  ttsEmotion: 'happy',
  ttsSpeed: 1,
  ttsVolume: 1,
  ttsPitch: 0,
  vcBaseModel: 'speech-02-hd',
  vcAccuracy: 0.7,
  vcLanguageBoost: '',
  vcNoiseReduction: false,
  vcVolumeNormalization: false,
  klingTtsVoiceId: 'genshin_klee2',
  klingTtsVoiceLanguage: 'zh',
  klingTtsVoiceSpeed: 1,
  seedAudioVoiceId: seedAudioDefaults.voiceId,
  seedAudioFormat: seedAudioDefaults.format,
  seedAudioSampleRate: seedAudioDefaults.sampleRate,
  seedAudioSpeechRate: 0,
  seedAudioLoudnessRate: 0,
  seedAudioPitchRate: 0,
  ...klingParams({ klingMode: 'pro' }, {}),
  seedanceContainsFace: true,
  ...advancedParamDefaults,
};

/**
 * The settings for a newly selected model: those last used with it, else its defaults. Nothing that costs money is
 * carried over from another model, or four pictures would turn into four videos.
 */
export function applySavedModelSettings(
  modelId: string,
  mode: NodeMode,
  activeModel: ActiveModel,
  current: GenerationConfig,
  entry: SavedModelParams | undefined,
): GenerationConfig {
  const own = entry ?? {
    ...getDefaultGenerationParams(modelId, mode, activeModel),
    seedanceContainsFace: true,
  };
  return resolveModelParams(modelId, mode, activeModel, { ...current, ...own });
}

export interface ConfigSources {
  modelId: string;
  mode: NodeMode;
  activeModel?: ActiveModel;
  /** The console's saved selection. */
  savedSettings?: Partial<ConsoleToolbarSettings>;
  /** The settings last used with this model. */
  historyEntry?: SavedModelParams;
  /** A node's own values. */
  overrides?: Partial<GenerationConfig>;
}

export function buildGenerationConfig(sources: ConfigSources): GenerationConfig {
  const { modelId, mode, activeModel, savedSettings = {}, historyEntry } = sources;
  const saved = Object.entries(savedSettings).filter(
    ([key, value]) => value && key in defaultGenerationConfig,
  );
  const base: GenerationConfig = { ...defaultGenerationConfig, ...Object.fromEntries(saved) };
  // Without an entry of its own, the model that the selection was saved with goes on where it was left.
  const remembered =
    !historyEntry && savedSettings.modelId === modelId
      ? base
      : applySavedModelSettings(modelId, mode, activeModel, base, historyEntry);
  return resolveModelParams(modelId, mode, activeModel, { ...remembered, ...sources.overrides });
}
