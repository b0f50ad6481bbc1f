/*
 * Builds the generation settings for a model, either from nothing or from settings already in use.
 * Both ways find the model's config first, then hand it with the raw values to the group functions
 * and pickers, and spread their answers into one object. A fresh start feeds in empty values, so
 * the fallbacks show through; the other way keeps the caller's fields and overwrites those it
 * checks.
 */
import type { NodeMode } from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import { normalizeSeedAudioFormat } from '@/models/speech/seedAudioFormats';
import { type CatalogModelConfig, getCatalogModel } from '../modelCatalog';
import {
  defaultSizes,
  durationParam,
  imageExtraParams,
  klingParams,
  type LooseParams,
  ratioParams,
  sizeParam,
  sunoParams,
} from './paramGroups';
import { pickCount, pickNumber, pickQuality, pickText } from './valuePickers';

/** The model as its caller shows it; its definition holds over the catalogue's. */
export type ActiveModel = { config?: CatalogModelConfig } | null | undefined;

/**
 * The caller's config replaces the catalogue's as a whole; the two aren't merged. An unknown model
 * gets an empty config, under which no list restricts a value and each supports flag counts as
 * off.
 */
const configOf = (modelId: string, activeModel: ActiveModel): CatalogModelConfig =>
  activeModel?.config ?? getCatalogModel(modelId)?.config ?? {};

export const advancedParamDefaults = {
  enable2k: false,
  youchuanChaos: 0,
  youchuanStylize: 0,
  youchuanWeird: 0,
  loraStrength: 0,
  enableCustomSize: false,
  customWidth: 1024,
  customHeight: 1024,
};

/** The parameters of a fresh start with a model. */
export function getDefaultGenerationParams(modelId: string, mode: NodeMode, activeModel?: ActiveModel) {
  const config = configOf(modelId, activeModel);
  const { defaultDuration, supportedDurations, defaultMode, supportedModes } = config;
  // The config describes sizes for the node's own mode, so the other size field takes the general
  // default.
  const size = (of: keyof typeof defaultSizes) =>
    mode === of ? sizeParam(undefined, config, of) : defaultSizes[of];
  // These are wishes that klingParams checks again: the sound stays 'on' only if the model
  // supports it, and the mode must be among its modes. Fields left out here fall to their first
  // option.
  const kling = { klingMode: defaultMode ?? supportedModes?.[0] ?? 'pro', klingSound: 'on' };
  return {
    count: 1,
    imageSize: size('IMAGE'),
    videoSize: size('VIDEO'),
    ...ratioParams({}, config),
    duration: mode === 'VIDEO' ? (defaultDuration ?? supportedDurations?.[0] ?? 10) : 10,
    seed: -1,
    quality: pickQuality(undefined, config),
    ...klingParams(kling, config),
    ...advancedParamDefaults,
  } satisfies Partial<GenerationConfig>;
}

/** The settings with every field that depends on the model made valid for it. */
export function resolveModelParams<Params extends Partial<GenerationConfig>>(
  modelId: string,
  mode: NodeMode,
  activeModel: ActiveModel,
  current: Params,
) {
  const config = configOf(modelId, activeModel);
  const params: LooseParams = { ...current };
  // The size of the other mode is only trimmed, since this model's list says nothing about it.
  const size = (value: unknown, of: keyof typeof defaultSizes) =>
    mode === of ? sizeParam(value, config, of) : pickText(value, defaultSizes[of]);
  // The spread of the current settings must stay first, or old values would overwrite the checked
  // ones. Duration is touched for videos alone; in other modes the caller's value passes through.
  // A fixed picture count beats the chosen one.
  return {
    ...current,
    count: config.fixedImageCount ?? pickCount(params.count),
    imageSize: size(params.imageSize, 'IMAGE'),
    videoSize: size(params.videoSize, 'VIDEO'),
    ...ratioParams(params, config),
    ...(mode === 'VIDEO' && { duration: durationParam(params.duration, config) }),
    quality: pickQuality(params.quality, config),
    seed: pickNumber(params.seed, -1),
    ...klingParams(params, config),
    seedanceContainsFace: !!config.supportsRealPersonFace && !!params.seedanceContainsFace,
    ...sunoParams(params),
    ...imageExtraParams(params, config),
    loraStrength: config.supportsLoraStrength ? pickNumber(params.loraStrength, 0) : 0,
    seedAudioFormat: normalizeSeedAudioFormat(params.seedAudioFormat),
  };
}
