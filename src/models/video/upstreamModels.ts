/**
 * The video models by their internal ids, with the names under which the gateways know them. An installation whose
 * gateways use other names says so in its configuration (`upstreamNames`); nothing here changes for that.
 */

/** What a model of the gateway's task API is asked to do; many have another upstream name for each. */
export type VideoJob = 't2v' | 'i2v' | 'r2v' | 'edit' | 'extend' | 'motion';

/** The category of the task API that takes each job. */
export const taskCategories: Record<VideoJob, string> = {
  t2v: 'text-to-video',
  i2v: 'image-to-video',
  r2v: 'reference-to-video',
  edit: 'video-edit',
  extend: 'video-extend',
  motion: 'motion-control',
};

export type JobModels = Partial<Record<VideoJob, string>>;

/** Bodies take another form where a name contains "v2.6" or "v2.5-turbo". */
export const klingModels: Record<string, JobModels> = {
  'parlo-kling-pro': {
    t2v: 'kling-v3.0-pro-t2v',
    i2v: 'kling-v3.0-pro-i2v',
    motion: 'kling-motion-v3-pro',
    edit: 'kling-v3.0-pro-edit',
  },
  'parlo-kling-std': {
    t2v: 'kling-v3.0-std-t2v',
    i2v: 'kling-v3.0-std-i2v',
    motion: 'kling-v3.0-std-motion',
  },
  'parlo-kling-2-6': { t2v: 'kling-v2.6-t2v', i2v: 'kling-v2.6-i2v', motion: 'kling-v2.6-motion' },
  'parlo-kling-2-5-turbo': { t2v: 'kling-v2.5-turbo-t2v', i2v: 'kling-v2.5-turbo-i2v' },
};

export const wanModels: Record<string, JobModels> = {
  'parlo-wan-2-6': { t2v: 'wan-2.6-t2v', i2v: 'wan-2.6-i2v', r2v: 'wan-2.6-r2v' },
  'parlo-wan-2-7': {
    t2v: 'wan-2.7-t2v',
    i2v: 'wan-2.7-i2v',
    r2v: 'wan-2.7-r2v',
    edit: 'wan-2.7-video-edit',
    extend: 'wan-2.7-video-extend',
  },
  'parlo-wan-3-0': { i2v: 'wan-3.0-prime-i2v', r2v: 'wan-3.0-prime-r2v' },
};

export const minimaxH3LowPriceModels: Record<string, JobModels> = {
  'parlo-minimax-h3-lp': { i2v: 'minimax-h3-lp-i2v', r2v: 'minimax-h3-lp-r2v' },
};

export const minimaxH3Models: Record<string, string> = { 'parlo-minimax-h3': 'minimax-h3' };

/** Seedance on the relayed Ark route. */
export const parloSeedanceModels: Record<string, string> = {
  'parlo-seedance-2-0': 'seedance-2-0',
  'parlo-seedance-2-5': 'seedance-2-5',
};

/**
 * Seedance on the gateway's SD channel. `assetChannel` is where the gateway registers a model's real-person material, if
 * not in the usual one.
 */
export const sdSeedanceModels: Record<string, { name: string; assetChannel?: string }> = {
  'parlo-seedance-2-5-ht': { name: 'seedance-2-5-ht' },
};

/** On the product's gateway internal ids are upstream names. Some models have a second name, which makes 4K videos. */
export const veoUnifiedModels: Record<string, string> = {
  'veo3.1': 'veo3.1-4k',
  'veo3.1-fast': 'veo3.1-4k',
  'veo3.1-pro': 'veo3.1-pro-4k',
  'veo3.1-components': 'veo3.1-components-4k',
  'veo3.1-fast-components': 'veo3.1-fast-components-4k',
};

export const veoFormModels: Record<string, string> = {
  veo_3_1: 'veo_3_1-4K',
  'veo_3_1-fast': 'veo_3_1-fast-4K',
  'veo_3_1-lite': 'veo_3_1-lite-4K',
};

export const soraModels = ['sora-2', 'sora-2-pro'];
export const grokVideoModels = ['grok-video-3'];
export const seedanceSpecialModels = ['doubao-seedance-2-0-special'];
