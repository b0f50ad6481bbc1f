import type { MjParam } from '../midjourney/params';

interface Choice {
  accepted: readonly string[];
  /** The value that is sent for any other. */
  default: string;
}

interface RatioChoice extends Choice {
  /** The default is sent for other ratios; without this, none is. */
  required?: true;
  /** The value that is sent for "auto". */
  autoValue?: string;
}

/** The parameters of one model of this route. The models' requests differ in everything but the prompt. */
export interface RunningHubImageSchema {
  /** Characters. */
  promptMin?: number;
  promptMax?: number;
  resolution?: Choice;
  quality?: Choice;
  aspectRatio?: RatioChoice;
  /** Ratios as pixel sizes, in place of `aspectRatio` and for images from words only. */
  aspectRatioPixelMap?: Record<string, string>;
  /** Chosen by the request's quality. */
  modelVersion?: Choice;
  outputFormat?: string;
  /** Takes a width and a height between these limits. */
  dimensions?: { min: number; max: number };
  /** Stands behind the model's name when references are given; else the category does. */
  i2iModelSuffix?: string;
  /** The upstream names, where they follow no rule. */
  upstreamModelNames?: Record<ImageCategory, string>;
  /** The model is called by its own name for every category. */
  verbatimModelName?: true;
  /** The category path, whatever the request is. */
  fixedEndpoint?: string;
  /** Takes the first reference only. */
  singleImageInput?: true;
  /** The name under which `extra` holds the reference. */
  i2iImageExtraKey?: string;
  /** An edit takes the prompt and the image, and no settings. */
  editPromptImageOnly?: true;
  hdRequired?: true;
  numImagesRequired?: true;
  mjParams?: readonly MjParam[];
  zImage?: { lora?: true };
}

export type ImageCategory = 'text-to-image' | 'image-to-image';

const list = (values: string) => values.split(' ');
const choice = (accepted: string, fallback: string): Choice => ({
  accepted: list(accepted),
  default: fallback,
});
const ratio = (
  accepted: string,
  fallback: string,
  more: Pick<RatioChoice, 'required' | 'autoValue'> = {},
) => ({
  accepted: list(accepted),
  default: fallback,
  ...more,
});

const common = '1:1 16:9 9:16 4:3 3:4 3:2 2:3 5:4 4:5 21:9';
const long = `${common} 1:4 4:1 1:8 8:1`;
const gpt = '1:1 3:2 2:3 5:4 4:5 16:9 9:16 21:9 3:4 4:3 9:21 1:2 2:1 1:3 3:1';
const zRatios = ratio('1:1 3:4 4:3 9:16 16:9 2:3 3:2', '9:16', { required: true });

const gptImage: RunningHubImageSchema = {
  promptMax: 20_000,
  resolution: choice('1k 2k 4k', '1k'),
  aspectRatio: ratio(gpt, '16:9'),
};
const youchuan: RunningHubImageSchema = {
  promptMax: 8192,
  aspectRatio: ratio('1:1 4:3 3:2 16:9 3:4 2:3 9:16', '1:1'),
  verbatimModelName: true,
  fixedEndpoint: 'text-to-image',
  singleImageInput: true,
};
const youchuan7: RunningHubImageSchema = { ...youchuan, mjParams: ['chaos', 'stylize', 'weird'] };
const youchuan8: RunningHubImageSchema = {
  ...youchuan,
  i2iImageExtraKey: 'imageUrl',
  hdRequired: true,
  mjParams: ['chaos', 'stylize'],
};
const wanEdit: RunningHubImageSchema = {
  verbatimModelName: true,
  fixedEndpoint: 'image-tools',
  dimensions: { min: 512, max: 4096 },
};
const v1: RunningHubImageSchema = {
  promptMax: 20_000,
  aspectRatio: ratio(`auto ${common}`, '3:4', { required: true }),
  i2iModelSuffix: 'edit',
};

const schemasOf = <Model extends string>(schemas: Record<Model, RunningHubImageSchema>) => schemas;

/** The models of this route, by the id that requests carry. */
export const runningHubImageSchemas = schemasOf({
  'rhart-image-g-2-official': {
    promptMax: 20_000,
    resolution: choice('1k 2k 4k', '2k'),
    quality: choice('low medium high', 'medium'),
    aspectRatio: ratio('1:1 1:2 2:1 1:3 3:1 2:3 3:2 3:4 4:3 4:5 5:4 9:16 21:9 9:21 16:9', '16:9'),
  },
  'rhart-image-n-pro-official': {
    promptMax: 20_000,
    resolution: choice('1k 2k 4k', '1k'),
    aspectRatio: ratio('1:1 3:2 2:3 3:4 4:3 4:5 5:4 9:16 16:9 21:9', '3:4', { autoValue: '1:1' }),
    i2iModelSuffix: 'edit',
  },
  'rhart-image-v1-official': v1,
  'rhart-image-n-g31-flash-official': {
    promptMax: 20_000,
    resolution: choice('1k 2k 4k', '1k'),
    aspectRatio: ratio(long, '21:9', { autoValue: '1:1' }),
  },
  'rhart-imagine-image-quality': {
    promptMax: 4000,
    resolution: choice('1k 2k', '1k'),
    aspectRatio: ratio('1:1 16:9 9:16 4:3 3:4 3:2 2:3', '1:1'),
    i2iModelSuffix: 'edit',
    singleImageInput: true,
    numImagesRequired: true,
  },
  'rhart-image-x-official': {
    promptMin: 5,
    promptMax: 20_000,
    aspectRatio: ratio('1:1 16:9 9:16 4:3 3:4 3:2 2:3 2:1 20:9 9:20 1:2', '1:1'),
    i2iModelSuffix: 'edit',
    outputFormat: 'jpeg',
    editPromptImageOnly: true,
  },
  'rhart-image-g-2': gptImage,
  'rhart-image-g-2.5-sunburst': gptImage,
  'rhart-image-g': {
    modelVersion: choice('g-3 g-4 g-4.1 g-4.2', 'g-4.2'),
    aspectRatioPixelMap: {
      '1:1': '960x960',
      '9:16': '720x1280',
      '16:9': '1280x720',
      '3:2': '1168x784',
      '2:3': '784x1168',
    },
    singleImageInput: true,
  },
  'rhart-image-n-pro': {
    promptMax: 20_000,
    resolution: choice('1k 2k 4k', '1k'),
    aspectRatio: ratio(common, '9:16'),
    i2iModelSuffix: 'edit',
  },
  'rhart-image-v1': v1,
  'rhart-image-n-g31-flash': { resolution: choice('1k 2k 4k', '1k'), aspectRatio: ratio(long, '9:16') },
  'youchuan-text-to-image-v7': youchuan7,
  'youchuan-text-to-image-niji7': youchuan7,
  'youchuan-text-to-image-v81': youchuan8,
  'youchuan-text-to-image-v82': youchuan8,
  'rhart-image-z-image-turbo': {
    aspectRatio: zRatios,
    singleImageInput: true,
    zImage: {},
    upstreamModelNames: {
      'text-to-image': 'rhart-image-z-image-turbo',
      'image-to-image': 'rhart-image-z-image-turbo-image-to-image',
    },
  },
  'rhart-image-z-image-turbo-lora': {
    aspectRatio: zRatios,
    singleImageInput: true,
    zImage: { lora: true },
    upstreamModelNames: {
      'text-to-image': 'rhart-image-z-image-turbo-lora',
      'image-to-image': 'rhart-image-z-image-turbo-image-to-image-lora',
    },
  },
  'wan-2.7-image-edit': wanEdit,
  'alibaba-wan-2.7-image-edit-pro': wanEdit,
});

export type RunningHubImageModel = keyof typeof runningHubImageSchemas;
