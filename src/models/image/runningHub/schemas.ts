import type { MjParam } from '../midjourney/params';

interface Choice {
  accepted: readonly string[];
  /** Sent for anything else. */
  default: string;
}

interface RatioChoice extends Choice {
  /** The default is sent for other ratios; without this, none is. */
  required?: true;
  /** What "auto" is sent as. */
  auto?: string;
}

/** What sets the models of this route apart. Their requests differ in everything but the prompt. */
export interface RunningHubImageSchema {
  resolution?: Choice;
  quality?: Choice;
  ratio?: RatioChoice;
  /** Ratios as pixel sizes, in place of `ratio` and for images from words only. */
  ratioPixels?: Record<string, string>;
  /** Chosen by the request's quality. */
  version?: Choice;
  outputFormat?: string;
  /** Takes a width and a height between these limits. */
  dimensions?: { min: number; max: number };
  /** Stands behind the model's name when references are given; else the category does. */
  editSuffix?: string;
  /** The upstream names, where they follow no rule. */
  names?: Record<ImageCategory, string>;
  /** The model is called by its own name for every category. */
  keepsName?: true;
  /** The category path, whatever the request is. */
  endpoint?: string;
  /** Takes the first reference only. */
  singleImage?: true;
  /** The name under which `extra` holds the reference. */
  extraImageKey?: string;
  /** An edit takes the prompt and the image, and no settings. */
  bareEdit?: true;
  hd?: true;
  imageCount?: true;
  mjParams?: readonly MjParam[];
  zImage?: { lora?: true };
}

export type ImageCategory = 'text-to-image' | 'image-to-image';

const list = (values: string) => values.split(' ');
const choice = (accepted: string, fallback: string): Choice => ({
  accepted: list(accepted),
  default: fallback,
});
const ratio = (accepted: string, fallback: string, more: Pick<RatioChoice, 'required' | 'auto'> = {}) => ({
  accepted: list(accepted),
  default: fallback,
  ...more,
});

const common = '1:1 16:9 9:16 4:3 3:4 3:2 2:3 5:4 4:5 21:9';
const long = `${common} 1:4 4:1 1:8 8:1`;
const gpt = '1:1 3:2 2:3 5:4 4:5 16:9 9:16 21:9 3:4 4:3 9:21 1:2 2:1 1:3 3:1';
const zRatios = ratio('1:1 3:4 4:3 9:16 16:9 2:3 3:2', '9:16', { required: true });

const gptImage: RunningHubImageSchema = {
  resolution: choice('1k 2k 4k', '1k'),
  ratio: ratio(gpt, '16:9'),
};
const youchuan: RunningHubImageSchema = {
  ratio: ratio('1:1 4:3 3:2 16:9 3:4 2:3 9:16', '1:1'),
  keepsName: true,
  endpoint: 'text-to-image',
  singleImage: true,
};
const youchuan7: RunningHubImageSchema = { ...youchuan, mjParams: ['chaos', 'stylize', 'weird'] };
const youchuan8: RunningHubImageSchema = {
  ...youchuan,
  extraImageKey: 'imageUrl',
  hd: true,
  mjParams: ['chaos', 'stylize'],
};
const wanEdit: RunningHubImageSchema = {
  keepsName: true,
  endpoint: 'image-tools',
  dimensions: { min: 512, max: 4096 },
};
const v1: RunningHubImageSchema = {
  ratio: ratio(`auto ${common}`, '3:4', { required: true }),
  editSuffix: 'edit',
};

/** By the model id that requests carry. */
export const runningHubImageSchemas: Record<string, RunningHubImageSchema> = {
  'rhart-image-g-2-official': {
    resolution: choice('1k 2k 4k', '2k'),
    quality: choice('low medium high', 'medium'),
    ratio: ratio('1:1 1:2 2:1 1:3 3:1 2:3 3:2 3:4 4:3 4:5 5:4 9:16 21:9 9:21 16:9', '16:9'),
  },
  'rhart-image-n-pro-official': {
    resolution: choice('1k 2k 4k', '1k'),
    ratio: ratio('1:1 3:2 2:3 3:4 4:3 4:5 5:4 9:16 16:9 21:9', '3:4', { auto: '1:1' }),
    editSuffix: 'edit',
  },
  'rhart-image-v1-official': v1,
  'rhart-image-n-g31-flash-official': {
    resolution: choice('1k 2k 4k', '1k'),
    ratio: ratio(long, '21:9', { auto: '1:1' }),
  },
  'rhart-imagine-image-quality': {
    resolution: choice('1k 2k', '1k'),
    ratio: ratio('1:1 16:9 9:16 4:3 3:4 3:2 2:3', '1:1'),
    editSuffix: 'edit',
    singleImage: true,
    imageCount: true,
  },
  'rhart-image-x-official': {
    ratio: ratio('1:1 16:9 9:16 4:3 3:4 3:2 2:3 2:1 20:9 9:20 1:2', '1:1'),
    editSuffix: 'edit',
    outputFormat: 'jpeg',
    bareEdit: true,
  },
  'rhart-image-g-2': gptImage,
  'rhart-image-g-2.5-sunburst': gptImage,
  'rhart-image-g': {
    version: choice('g-3 g-4 g-4.1 g-4.2', 'g-4.2'),
    ratioPixels: {
      '1:1': '960x960',
      '9:16': '720x1280',
      '16:9': '1280x720',
      '3:2': '1168x784',
      '2:3': '784x1168',
    },
    singleImage: true,
  },
  'rhart-image-n-pro': {
    resolution: choice('1k 2k 4k', '1k'),
    ratio: ratio(common, '9:16'),
    editSuffix: 'edit',
  },
  'rhart-image-v1': v1,
  'rhart-image-n-g31-flash': { resolution: choice('1k 2k 4k', '1k'), ratio: ratio(long, '9:16') },
  'youchuan-text-to-image-v7': youchuan7,
  'youchuan-text-to-image-niji7': youchuan7,
  'youchuan-text-to-image-v81': youchuan8,
  'youchuan-text-to-image-v82': youchuan8,
  'rhart-image-z-image-turbo': {
    ratio: zRatios,
    singleImage: true,
    zImage: {},
    names: {
      'text-to-image': 'rhart-image-z-image-turbo',
      'image-to-image': 'rhart-image-z-image-turbo-image-to-image',
    },
  },
  'rhart-image-z-image-turbo-lora': {
    ratio: zRatios,
    singleImage: true,
    zImage: { lora: true },
    names: {
      'text-to-image': 'rhart-image-z-image-turbo-lora',
      'image-to-image': 'rhart-image-z-image-turbo-image-to-image-lora',
    },
  },
  'wan-2.7-image-edit': wanEdit,
  'alibaba-wan-2.7-image-edit-pro': wanEdit,
};
