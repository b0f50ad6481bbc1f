import { musicModels } from './engines';
import type { CreateEngine, RemixOptions } from './musicWork';
import { remixEngine, remixPreparation } from './remixRules';

interface CreateTraits {
  model: CreateEngine;
  instrumental: boolean;
  hasLyrics: boolean;
  hasVoice: boolean;
}

/** The models that a new song is billed for. */
export function createPriceModels({ model, instrumental, hasLyrics, hasVoice }: CreateTraits): string[] {
  if (model === 'suno-v5')
    return [hasLyrics && !instrumental ? musicModels.sunoCustom : musicModels.sunoSingle];
  if (model === 'minimax-2.6')
    return [instrumental ? musicModels.minimaxInstrumental : musicModels.minimaxSong];
  return [
    ...(hasVoice ? [musicModels.murekaUpload] : []),
    instrumental ? musicModels.murekaInstrumental : musicModels.murekaSong,
  ];
}

/** The models that a remix is billed for. */
export function remixPriceModels(traits: Omit<RemixOptions, 'tempo'> & { instrumental: boolean }): string[] {
  const preparation = remixPreparation(traits);
  if (remixEngine(traits) === 'minimax-cover')
    return [...(preparation ? [musicModels.minimaxCoverPreprocess] : []), musicModels.minimaxCover];
  return [
    musicModels.murekaUpload,
    preparation === 'upload-instrumental' ? musicModels.murekaInstrumental : musicModels.murekaSong,
  ];
}

export const stemsPriceModels: readonly string[] = [musicModels.stems];
