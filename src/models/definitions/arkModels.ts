/*
 * Builds the table of Ark models from three builders, one each for video, image and text. An entry
 * states only what sets its model apart, and the builder fills in the rest. All of them run
 * through the `volcengine` provider. Image and text entries name their upstream id here, while
 * video entries leave that provider record empty. `modelTable` receives the finished entries in
 * the order written.
 */
import type { ModelConfig, VideoModelConfig } from '../contract/modelConfig';
import { modelTable, ratioOfFrames, secondsBetween, seedanceFields, videoRatios } from './table';

type Described = Pick<ModelConfig, 'id' | 'name' | 'description' | 'usageTips'>;

const withOwnKey = '使用火山方舟 API Key 直连';

/**
 * The limits default one by one, so `{}` means 15 seconds, 9 images and 3 clips. `clips` sets the
 * maximum for videos and for audios separately: with 10, a model takes up to 10 of each. `longest`
 * must be at least 5, or the default duration falls outside the range.
 */
function video(
  model: Described,
  { hasFrames = false, longest = 15, images = 9, clips = 3 } = {},
  more: Partial<ModelConfig> = {},
): VideoModelConfig {
  // `more` is spread last and replaces whole fields without merging them: `smallSizes` swaps the
  // three sizes for two, and the default "720p" is still among them. `hasFrames` has to steer both
  // the capability and the reference input, so that the console offers frame slots only where the
  // task exists.
  return {
    ...model,
    mode: 'VIDEO',
    sends: seedanceFields,
    promptMax: undefined,
    onePictureTask: 'IMG2VID',
    pricedInput: undefined,
    // The adapter knows the upstream names, of which an account may have others.
    providers: { volcengine: {} },
    capabilities: ['TXT2VID', 'IMG2VID', ...(hasFrames ? (['FIRST_LAST_FRAME'] as const) : [])],
    supportedRatios: videoRatios,
    ratioApiFormat: 'ratio_string',
    supportedSizes: ['480p', '720p', '1080p'],
    defaultSize: '720p',
    sizeDisplayFormat: 'resolution',
    sizeApiFormat: 'resolution',
    supportedDurations: secondsBetween(4, longest),
    defaultDuration: 5,
    referenceImageType: hasFrames ? 'multiRefOrFirstLast' : 'multiRef',
    maxReferenceImages: images,
    maxReferenceVideos: clips,
    maxReferenceAudios: clips,
    supportsReferenceAudio: true,
    supportsMixedReference: true,
    mixesInImageTask: true,
    supportsSound: true,
    supportsRealPersonFace: true,
    ...more,
  };
}

/**
 * `apiModelId` and `title` are taken out of the rest, so neither ends up as a top-level field of
 * the entry.
 */
function image(
  { apiModelId, title, ...model }: Pick<ModelConfig, 'id' | 'name'> & { apiModelId: string; title: string },
  supportedSizes: string[],
): ModelConfig {
  // The default size is fixed, so every `supportedSizes` list passed in must contain "2K".
  return {
    ...model,
    mode: 'IMAGE',
    providers: { volcengine: { apiModelId } },
    capabilities: ['TXT2IMG', 'IMG2IMG'],
    supportedRatios: ['1:1', '16:9', '9:16', '4:3', '3:4', '3:2', '2:3'],
    ratioApiFormat: 'resolution',
    supportedSizes,
    defaultSize: '2K',
    referenceImageType: 'multiRef',
    maxReferenceImages: 10,
    fitsAnyCount: true,
    description: `火山方舟（BytePlus）${title} 官方直连图片模型`,
    usageTips: [withOwnKey, '支持单图或多图参考'],
  };
}

/**
 * All four parameters are strings, so the compiler won't notice two that are swapped: internal id,
 * shown name, upstream id, then the title for the description.
 */
const text = (id: string, name: string, apiModelId: string, title: string): ModelConfig => ({
  id,
  name,
  mode: 'TEXT',
  providers: { volcengine: { apiModelId } },
  capabilities: [],
  defaultRatio: '1:1',
  referenceImageType: 'none',
  description: `火山方舟（BytePlus）${title} 官方直连文本模型`,
  usageTips: [withOwnKey],
});

/** The lighter models refuse a larger size. */
const smallSizes = { supportedSizes: ['480p', '720p'] };

/** The models of the Ark platform, for users who bring a key of their own. */
export const arkModels = modelTable(
  video(
    {
      id: 'volcengine-seedance-2',
      name: 'Seedance 2.0',
      description: '火山方舟 Seedance 2.0 官方直连模型',
      usageTips: [withOwnKey, '支持图片、视频、音频混合参考', '支持 4 到 15 秒时长'],
    },
    { hasFrames: true },
  ),
  video(
    {
      id: 'volcengine-seedance-2-fast',
      name: 'Seedance 2.0 Fast',
      description: '火山方舟 Seedance 2.0 Fast 官方直连模型',
      usageTips: [withOwnKey, '偏向更快生成', '支持图片、视频、音频混合参考'],
    },
    {},
    smallSizes,
  ),
  video(
    {
      id: 'volcengine-seedance-2-mini',
      name: 'Seedance 2.0 Mini',
      description: '火山方舟 Seedance 2.0 Mini 官方直连模型',
      usageTips: [withOwnKey, '轻量档，性价比更高', '支持图片、视频、音频混合参考'],
    },
    {},
    smallSizes,
  ),
  video(
    {
      id: 'volcengine-seedance-2-5',
      name: 'Seedance 2.5',
      description: '火山方舟 Seedance 2.5 官方直连模型',
      usageTips: [
        withOwnKey,
        '支持图片（≤30 张）、视频（≤10 段）、音频（≤10 段）混合参考',
        '支持 4 到 30 秒时长',
      ],
    },
    { hasFrames: true, longest: 30, images: 30, clips: 10 },
    { taskTypeOverrides: { FIRST_LAST_FRAME: ratioOfFrames } },
  ),
  image(
    {
      id: 'volcengine-seedream-5-lite',
      name: 'Dola-Seedream-5.0-lite',
      apiModelId: 'seedream-5-0-260128',
      title: 'Seedream 5.0 Lite',
    },
    ['2K', '3K', '4K'],
  ),
  image(
    {
      id: 'volcengine-seedream-5-pro',
      name: 'Dola-Seedream-5.0-pro',
      apiModelId: 'dola-seedream-5-0-pro-260628',
      title: 'Seedream 5.0 Pro',
    },
    ['1K', '2K'],
  ),
  image(
    {
      id: 'volcengine-seedream-4-5',
      name: 'ByteDance-Seedream-4.5',
      apiModelId: 'seedream-4-5-251128',
      title: 'Seedream 4.5',
    },
    ['2K', '4K'],
  ),
  text('volcengine-seed-2-1-turbo', 'Dola-Seed-2.1-turbo', 'dola-seed-2-1-turbo-260628', 'Seed 2.1 Turbo'),
  text('volcengine-seed-2-0-pro', 'Dola-Seed-2.0-pro', 'seed-2-0-pro-260328', 'Seed 2.0 Pro'),
);
