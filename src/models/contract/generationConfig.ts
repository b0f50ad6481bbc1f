/** The generation settings that the console shows for the selected model and mode. */
export interface GenerationConfig extends AudioSettings, KlingSettings {
  count: number;
  imageSize: string;
  videoSize: string;
  /** The ratio as the console shows it: "Auto". */
  aspectRatio: string;
  /** The ratio as requests take it: "auto". */
  aspectRatioValue: string;
  /** Nobody has chosen the ratio: it follows from the model, or from the picture that is edited. */
  hasFreeRatio?: boolean;
  /** Seconds. */
  duration: number;
  /** -1 means random. */
  seed: number;
  quality: string;
  seedanceContainsFace: boolean;
  enable2k: boolean;
  youchuanChaos: number;
  youchuanStylize: number;
  youchuanWeird: number;
  loraStrength: number;
  enableCustomSize: boolean;
  customWidth: number;
  customHeight: number;
}

export interface KlingSettings {
  klingMode: 'std' | 'pro';
  klingSound: 'on' | 'off';
  klingVoiceIds: string[];
  klingCfgScale: number;
  klingNegativePrompt: string;
  klingReferenceVideoEnabled: boolean;
  klingReferenceVideoType: 'feature' | 'base';
  klingKeepOriginalSound: 'yes' | 'no';
  klingCharacterOrientation: 'video' | 'image';
}

/** Music, speech and voice clone settings. Audio requests carry them flat on the request record. */
export interface AudioSettings {
  sunoMode: 'inspiration' | 'custom' | 'continue';
  sunoMv: string;
  sunoInstrumental: boolean;
  sunoTitle: string;
  sunoTags: string;
  /** Seconds. */
  sunoContinueAt: number;
  ttsVoiceId: string;
  ttsEmotion: string;
  ttsSpeed: number;
  ttsVolume: number;
  ttsPitch: number;
  vcBaseModel: string;
  vcAccuracy: number;
  vcLanguageBoost: string;
  vcNoiseReduction: boolean;
  vcVolumeNormalization: boolean;
  klingTtsVoiceId: string;
  klingTtsVoiceLanguage: string;
  klingTtsVoiceSpeed: number;
  seedAudioVoiceId: string;
  seedAudioFormat: string;
  seedAudioSampleRate: number;
  seedAudioSpeechRate: number;
  seedAudioLoudnessRate: number;
  seedAudioPitchRate: number;
}
