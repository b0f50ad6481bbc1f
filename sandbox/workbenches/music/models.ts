import { musicModels } from '@/workbenches/music/model/engines';

/** The site's price for a call, in yuan. */
export const musicPrices: Record<string, number> = {
  [musicModels.minimaxSong]: 0.35,
  [musicModels.minimaxInstrumental]: 0.3,
  [musicModels.minimaxCover]: 0.4,
  [musicModels.minimaxCoverPreprocess]: 0.05,
  [musicModels.sunoCustom]: 0.5,
  [musicModels.sunoSingle]: 0.5,
  [musicModels.murekaSong]: 0.6,
  [musicModels.murekaInstrumental]: 0.5,
  [musicModels.murekaUpload]: 0.02,
  [musicModels.stems]: 0.25,
};

export const priceOf = ({ model }: { model: string }): number => musicPrices[model] ?? 0;
