/** The settings by topic, each made valid for a model. */
import { textOrEmpty } from '@/common/texts';
import type { KlingSettings } from '@/models/contract/generationConfig';
import type { CatalogModelConfig } from '../modelCatalog';
import {
  collectSupportedValues,
  pickDuration,
  pickKlingMode,
  pickListed,
  pickNumber,
  pickOption,
  pickTexts,
  ratioFields,
} from './valuePickers';

/** Settings of which nothing is known yet. */
export type LooseParams = Readonly<Record<string, unknown>>;

/**
 * Stands in where a model names no default size, and also fills the size field of the mode a node
 * isn't in.
 */
export const defaultSizes = { IMAGE: '1K', VIDEO: '720P' } as const;

/**
 * Both ratio fields come from one picked value, so they can't drift apart.
 */
export function ratioParams({ aspectRatioValue }: LooseParams, config: CatalogModelConfig) {
  const ratios = collectSupportedValues(config, 'supportedRatios');
  // A model's default counts only if its own list has it. With the list 1:1 and 16:9, a saved 5:1
  // becomes the default 16:9; were the default 4:3, the answer would be 'auto'. With an empty list
  // any text passes.
  return ratioFields(pickListed(aspectRatioValue, ratios, pickListed(config.defaultRatio, ratios, 'auto')));
}

/**
 * Compares without regard to case and answers in the list's spelling, so 720p becomes 720P where
 * the list writes it so. The fallback itself isn't checked against the list.
 */
export const sizeParam = (value: unknown, config: CatalogModelConfig, mode: keyof typeof defaultSizes) =>
  pickListed(
    value,
    collectSupportedValues(config, 'supportedSizes'),
    config.defaultSize ?? defaultSizes[mode],
  );

/**
 * Fractions are cut off before the lookup: 10.8 counts as 10. Zero, a negative or an unlisted
 * length gives the default, or 10 where the model has none.
 */
export const durationParam = (value: unknown, config: CatalogModelConfig) =>
  pickDuration(value, collectSupportedValues(config, 'supportedDurations'), config.defaultDuration ?? 10);

export function imageExtraParams(
  params: LooseParams,
  { supportsHd, supportedMjParams = [] }: CatalogModelConfig,
) {
  // A style value left over from another model falls to 0 unless this model lists its name. The
  // number's range isn't checked.
  const styleParam = (name: (typeof supportedMjParams)[number], value: unknown) =>
    supportedMjParams.includes(name) ? pickNumber(value, 0) : 0;
  return {
    enable2k: !!supportsHd && !!params.enable2k,
    youchuanChaos: styleParam('chaos', params.youchuanChaos),
    youchuanStylize: styleParam('stylize', params.youchuanStylize),
    youchuanWeird: styleParam('weird', params.youchuanWeird),
  };
}

/**
 * An unsupported feature turns its value into false or undefined, which equals no option, so the
 * first option wins. Keep the neutral option first in each call: a saved 'on' for sound becomes
 * 'off' when the model has no sound.
 */
export function klingParams(params: LooseParams, config: CatalogModelConfig): KlingSettings {
  const { supportsSound, supportsVoice, supportsReferenceVideo } = config;
  const { supportsKeepOriginalSound: keepsSound, supportsCharacterOrientation: turnsCharacter } = config;
  return {
    klingMode: pickKlingMode(params.klingMode, config.supportedModes),
    klingSound: pickOption(supportsSound && params.klingSound, 'off', 'on'),
    klingVoiceIds: pickTexts(supportsVoice && params.klingVoiceIds),
    // No control shows these two settings, so neither is kept. Only a rerun of an older node sends other values.
    klingCfgScale: 0.5,
    klingNegativePrompt: '',
    klingReferenceVideoEnabled: !!supportsReferenceVideo && !!params.klingReferenceVideoEnabled,
    klingReferenceVideoType: pickOption(
      supportsReferenceVideo && params.klingReferenceVideoType,
      'feature',
      'base',
    ),
    klingKeepOriginalSound: pickOption(keepsSound && params.klingKeepOriginalSound, 'no', 'yes'),
    klingCharacterOrientation: pickOption(
      turnsCharacter && params.klingCharacterOrientation,
      'video',
      'image',
    ),
  };
}

/**
 * Takes no model config: these fields are checked by shape alone, and an unknown mode becomes
 * 'inspiration'.
 */
export const sunoParams = (params: LooseParams) => ({
  sunoMode: pickOption(params.sunoMode, 'inspiration', 'custom', 'continue'),
  sunoMv: pickOption<string>(params.sunoMv, 'chirp-v3-0', 'chirp-v3-5', 'chirp-v4', 'chirp-auk', 'chirp-v5'),
  sunoInstrumental: !!params.sunoInstrumental,
  // What the user is typing keeps its blanks.
  sunoTitle: textOrEmpty(params.sunoTitle),
  sunoTags: textOrEmpty(params.sunoTags),
  sunoContinueAt: pickNumber(params.sunoContinueAt, 0),
});
