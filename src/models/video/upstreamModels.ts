/**
 * The video models by their internal ids, with the names under which the gateways know them. An installation whose
 * gateways use other names says so in its configuration (`upstreamNames`); nothing here changes for that.
 */

/** The jobs of models on the gateway's task API. Many models have another upstream name for each job. */
export type VideoJob =
  't2v' | 'i2v' | 'se' | 'r2v' | 'edit' | 'extend' | 'motion' | 'lipsync' | 'upscale' | 'fps';

/** The category of the task API that takes each job. */
export const taskCategories: Record<VideoJob, string> = {
  t2v: 'text-to-video',
  i2v: 'image-to-video',
  se: 'image-to-video',
  r2v: 'reference-to-video',
  edit: 'video-edit',
  extend: 'video-extend',
  motion: 'motion-control',
  lipsync: 'audio-to-video',
  upscale: 'video-tools',
  fps: 'video-tools',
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

/** First and last frame have a model of their own, `se`. */
export const viduModels: Record<string, JobModels> = {
  'parlo-vidu-q3-pro': {
    t2v: 'vidu-q3-pro-t2v',
    i2v: 'vidu-q3-pro-i2v',
    se: 'vidu-q3-pro-se',
    r2v: 'vidu-q3-r2v',
  },
  'parlo-vidu-q3-turbo': {
    t2v: 'vidu-q3-turbo-t2v',
    i2v: 'vidu-q3-turbo-i2v',
    se: 'vidu-q3-turbo-se',
    r2v: 'vidu-q3-turbo-r2v',
  },
  'parlo-vidu-q2-pro': {
    t2v: 'vidu-q2-t2v',
    i2v: 'vidu-q2-pro-i2v',
    se: 'vidu-q2-pro-se',
    r2v: 'vidu-q2-pro-r2v',
  },
};

/** Here and in Zorvik's table, bodies take another form where a name contains "-official", "-se-" or "-i2v-lowcost". */
export const varentaModels: Record<string, JobModels> = {
  'parlo-rhart-v31-pro-o': {
    t2v: 'rhart-v3.1-pro-official-t2v',
    i2v: 'rhart-v3.1-pro-official-i2v',
    se: 'rhart-v3.1-pro-se-official',
    r2v: 'rhart-v3.1-pro-official-r2v',
    extend: 'rhart-v3.1-pro-official-extend',
  },
};

export const zorvikModels: Record<string, JobModels> = {
  'parlo-zorvik-15-o': {
    t2v: 'zorvik-1.5-official-t2v',
    i2v: 'zorvik-1.5-official-i2v',
    r2v: 'zorvik-1.5-official-r2v',
    edit: 'zorvik-1.5-official-edit',
    extend: 'zorvik-1.5-official-extend',
  },
};

export const omniFlashModels: Record<string, JobModels> = {
  'parlo-omni-flash': { t2v: 'omni-flash-t2v', i2v: 'omni-flash-i2v' },
};

export const quillonModels: Record<string, JobModels> = {
  'parlo-quillon-10': {
    t2v: 'quillon-1.0-t2v',
    i2v: 'quillon-1.0-i2v',
    r2v: 'quillon-1.0-r2v',
    edit: 'quillon-1.0-edit',
  },
};

export const videoToolModels: Record<string, JobModels> = {
  'parlo-rh-video-tools': { upscale: 'rh-video-upscaler', fps: 'rh-video-fps-increaser' },
};

export const wanLipSyncModels: Record<string, JobModels> = {
  'parlo-wan-lipsync': { lipsync: 'wan-lipsync' },
};

/** Models that let a portrait speak. */
export const presenterModels = {
  infiniteTalk: 'infinitetalk',
  kling: 'kling-digital-human',
  seedance: 'seedance-digital-human',
};

export const klingLipSyncModels = { identify: 'kling-lipsync-identify-face', lipsync: 'kling-lipsync' };

/** An Ark account knows a model under one of several names: they are tried in this order. */
export const arkSeedanceModels: Record<string, { domestic: string[]; overseas: string[] }> = {
  'volcengine-seedance-2': {
    domestic: ['doubao-seedance-2-0-260128', 'doubao-seedance-2-0'],
    overseas: ['dreamina-seedance-2-0-260128'],
  },
  'volcengine-seedance-2-fast': {
    domestic: ['doubao-seedance-2-0-fast-260128', 'doubao-seedance-2-0-fast'],
    overseas: ['dreamina-seedance-2-0-fast-260128'],
  },
  'volcengine-seedance-2-mini': {
    domestic: ['doubao-seedance-2-0-mini-260615'],
    overseas: ['dreamina-seedance-2-0-mini-260615'],
  },
  'volcengine-seedance-2-5': {
    domestic: ['doubao-seedance-2-5-260628'],
    overseas: ['dreamina-seedance-2-5-260628'],
  },
};

export const doubaoSeedanceModels = [
  'doubao-seedance-1-0-lite-i2v-250428',
  'doubao-seedance-1-0-pro-250528',
  'doubao-seedance-1-0-pro-fast-251015',
  'doubao-seedance-1-5-pro-251215',
];
export const viduRelayModels = ['viduq2', 'viduq2-pro', 'viduq3', 'viduq3-mix'];
export const wanRelayModels = ['wan2.5-i2v-preview'];
/** Larger or transparent frames are refused, and small ones, for which nothing can be done. */
export const wanPictures = { maxEdge: 2000, isFlat: true };
export const wanEdges = { minEdge: 240, maxRatio: 8 };
export const olderWanEdges = { minEdge: 360, maxRatio: 5 };
export const seedancePictures = { maxEdge: 6000 };
export const hailuoModels = ['MiniMax-Hailuo-02', 'MiniMax-Hailuo-2.3'];
export const klingOfficialModels = ['kling-v3', 'kling-v2-6', 'kling-v2-5-turbo'];
export const klingOmniModels = ['kling-v3-omni', 'kling-video-o1'];
