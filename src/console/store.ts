import { create } from 'zustand';
import { DEFAULT_IMAGE_MODEL } from '@/models/definitions/modelLists';
import type { ConsoleMenu, ConsoleState } from './records';

/** Nothing is added to the prompt. */
export const noOptions = {
  activeQuickFunctionId: null,
  prefixSuffix: { prefixPrompt: '', suffixPrompt: '' },
  cameraSettings: { camera: '', lens: '', focalLength: '', lensType: '' },
  filmFilter: '',
  style: '',
  viewMode: 'none',
  videoMovementShot: null,
} satisfies Partial<ConsoleState>;

/** The console as a project finds it. */
export function freshConsole(): ConsoleState {
  return {
    prompt: '',
    mentionedAssets: [],
    selectedApiProvider: 'parlo',
    activeMode: 'IMAGE',
    selectedModelId: DEFAULT_IMAGE_MODEL,
    activeTaskType: null,
    firstFrameIndex: 0,
    lastFrameIndex: 1,
    config: {
      count: 1,
      imageSize: '1K',
      videoSize: '720P',
      aspectRatio: 'Auto',
      aspectRatioValue: 'auto',
      duration: 10,
      seed: -1,
      quality: 'auto',
      seedanceContainsFace: true,
      enable2k: false,
      youchuanChaos: 0,
      youchuanStylize: 0,
      youchuanWeird: 0,
      loraStrength: 0,
      enableCustomSize: false,
      customWidth: 1024,
      customHeight: 1024,
      klingMode: 'pro',
      klingSound: 'off',
      klingVoiceIds: [],
      klingCfgScale: 0.5,
      klingNegativePrompt: '',
      klingReferenceVideoEnabled: false,
      klingReferenceVideoType: 'feature',
      klingKeepOriginalSound: 'no',
      klingCharacterOrientation: 'video',
      sunoMode: 'inspiration',
      sunoMv: 'chirp-v3-0',
      sunoInstrumental: false,
      sunoTitle: '',
      sunoTags: '',
      sunoContinueAt: 0,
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
      seedAudioVoiceId: '',
      seedAudioFormat: 'mp3',
      seedAudioSampleRate: 24000,
      seedAudioSpeechRate: 0,
      seedAudioLoudnessRate: 0,
      seedAudioPitchRate: 0,
    },
    ...noOptions,
    omniStoryboardShots: [],
    focusCrops: [],
    tabLocked: false,
    activeMenu: null,
    advOpen: false,
    reusedTemplateIds: [],
  };
}

/**
 * What the user has set in the console. Views select the few fields that they show, so that a key press redraws the
 * prompt alone. What follows from these fields and the canvas's selection stands in `useReferences`.
 */
export const useConsole = create<ConsoleState>(freshConsole);

export const setActiveMenu = (activeMenu: ConsoleMenu | null): void => useConsole.setState({ activeMenu });
