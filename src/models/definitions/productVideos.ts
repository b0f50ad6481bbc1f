/*
 * Builds the table of the gateway's video models from helpers that hold what a family shares, so
 * an entry states little more than its differences. The helpers hand their fields to `video`,
 * which adds the mode and the provider; `videoTable` then keys the results by id and fills in what
 * was left unnamed. An unnamed default ratio, size or duration becomes the first of its list, so a
 * family names a default where another choice is wanted. The order of the arguments is the order
 * in pickers, and of two definitions with the same id only the later would remain.
 */
import type { ModelConfig, VideoModelConfig } from '../contract/modelConfig';
import type { TaskType } from '../contract/taskTypes';
import {
  frameTasks,
  secondsBetween,
  seedanceFields,
  seeded,
  videoRatios,
  videosOf,
  videoTable,
} from './table';

/** A video model of the product's gateway, which names no limits of prompts and quotes no prices. */
const video = (model: Omit<VideoModelConfig, 'mode' | 'providers' | 'promptMax' | 'pricedInput'>) =>
  videosOf('tavrel')({ ...model, promptMax: undefined, pricedInput: undefined });

/** For models whose adapters choose among all fields. */
const ownRequest = undefined;

/** Offers 4K and the upstream's own size, which the request can't name. */
const veo = (id: string, name: string, capabilities: readonly TaskType[]) =>
  video({
    sends: ownRequest,
    onePictureTask: capabilities.find(task => task === 'IMG2VID' || task === 'FIRST_FRAME'),
    id,
    name,
    capabilities,
    supportedRatios: ['16:9', '9:16'],
    supportedSizes: ['720P', '4K'],
    supportedDurations: [8],
    isDurationFixed: true,
    referenceImageType: 'multiRefOrFirstLast',
    ...(capabilities.includes('IMG2VID')
      ? { maxReferenceImages: 3, taskTypeOverrides: { IMG2VID: { maxImages: 3 } } }
      : { maxReferenceImages: 2 }),
  });

/**
 * Names no defaults, so the first of each list counts: 16:9 and 4 seconds. Reordering a list
 * therefore changes a default. As no sizes are listed, the default size stays undefined.
 */
const sora = (id: string, name: string) =>
  video({
    sends: ownRequest,
    onePictureTask: 'IMG2VID',
    id,
    name,
    capabilities: ['TXT2VID', 'IMG2VID'],
    supportedRatios: ['16:9', '9:16'],
    supportedDurations: [4, 8],
    referenceImageType: 'single',
    maxReferenceImages: 1,
  });

/**
 * The caller gives the lengths because they differ: `secondsBetween(3, 15)` yields thirteen, from
 * 3 to 15, while others have just 5 and 10. The default of 5 must be in either list; without it
 * the first model would start at 3 seconds. Likewise 1080P is named since the list begins with
 * 720P. `locksRatio` covers the tasks that begin with a picture, which leaves TXT2VID as the one
 * task here outside it.
 */
const kling = (
  model: Pick<ModelConfig, 'id' | 'name' | 'supportsSound' | 'supportsVoice'>,
  durations: number[],
) =>
  video({
    sends: ownRequest,
    onePictureTask: 'IMG2VID',
    locksRatio: frameTasks,
    ...model,
    capabilities: ['TXT2VID', 'IMG2VID', 'FIRST_LAST_FRAME'],
    supportedRatios: ['16:9', '9:16', '1:1'],
    supportedSizes: ['720P', '1080P'],
    defaultSize: '1080P',
    supportedDurations: durations,
    defaultDuration: 5,
    supportedModes: ['std', 'pro'],
    defaultMode: 'pro',
    referenceImageType: 'singleOrFirstLast',
  });

/** Takes seven images, or four and a video, with or without any. */
const klingOmni = (id: string, name: string, longest: number, supportsSound: boolean) =>
  video({
    sends: ownRequest,
    onePictureTask: 'IMG2VID',
    id,
    name,
    capabilities: ['IMG2VID'],
    supportedRatios: ['16:9', '9:16', '1:1'],
    supportedDurations: secondsBetween(3, longest),
    defaultDuration: 5,
    supportedModes: ['std', 'pro'],
    defaultMode: 'pro',
    referenceImageType: 'multiRef',
    maxReferenceImages: 7,
    maxReferenceVideos: 1,
    maxImagesPlusVideos: 5,
    mixesInImageTask: true,
    supportsKeepOriginalSound: true,
    supportsSound,
  });

/**
 * `hasFrames` decides three things that must agree: the task FIRST_LAST_FRAME, the reference type
 * and the sizes of that task. With ['512P', '768P', '1080P'] and true, the override leaves 768P
 * and 1080P for first and last frames, while the other tasks keep 512P too. With false, the spread
 * adds no override at all. `supportedSizes` has to contain 768P, which is the default whatever
 * list is passed.
 */
const hailuo = (id: string, name: string, supportedSizes: string[], hasFrames: boolean) =>
  video({
    sends: ownRequest,
    onePictureTask: 'IMG2VID',
    locksRatio: frameTasks,
    id,
    name,
    capabilities: ['TXT2VID', 'IMG2VID', ...(hasFrames ? (['FIRST_LAST_FRAME'] as const) : [])],
    supportedRatios: ['auto', '16:9', '9:16', '1:1'],
    supportedSizes,
    defaultSize: '768P',
    supportedDurations: [6, 10],
    referenceImageType: hasFrames ? 'singleOrFirstLast' : 'single',
    ...(hasFrames && { taskTypeOverrides: { FIRST_LAST_FRAME: { supportedSizes: ['768P', '1080P'] } } }),
  });

/**
 * One object shared by several definitions, so changing it in place would change the label in each
 * of them.
 */
const fromFirstFrame = { label: '首帧生视频' };

/**
 * `more` is spread last and replaces whole fields, without merging them. A model that passes its
 * own `taskTypeOverrides` must repeat the IMG2VID label, as the Lite model does. A model without
 * IMG2VID must also name another `onePictureTask`, or it would point at a task that isn't among
 * its capabilities; the 2.0 model names MULTIMODAL. That model's lengths run from 4 to 15, so it
 * names 5 to keep the default from becoming 4.
 */
const seedance = (
  id: string,
  name: string,
  capabilities: readonly TaskType[],
  more: Partial<ModelConfig> = {},
) =>
  video({
    sends: seedanceFields,
    onePictureTask: 'IMG2VID',
    id,
    name,
    capabilities,
    supportedRatios: videoRatios,
    supportedSizes: ['480p', '720p', '1080p'],
    defaultSize: '720p',
    supportedDurations: [5, 10],
    referenceImageType: capabilities.includes('FIRST_LAST_FRAME') ? 'singleOrFirstLast' : 'single',
    ...(capabilities.includes('IMG2VID') && { taskTypeOverrides: { IMG2VID: fromFirstFrame } }),
    ...more,
  });

/**
 * Offers each second from 1 to `longest`, so the default of 5 is named to keep it from being 1,
 * and `longest` must not be less than 5. A single picture goes to FIRST_FRAME, as IMG2VID isn't
 * offered here. The 7 in the label is plain text: change it together with `maxReferenceImages`.
 */
const vidu = (id: string, name: string, longest: number) =>
  video({
    sends: [...seeded, 'audio', 'voiceIds'],
    onePictureTask: 'FIRST_FRAME',
    id,
    name,
    capabilities: ['TXT2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME', 'MULTI_REF'],
    supportedRatios: ['auto', '16:9', '9:16', '1:1', '4:3', '3:4'],
    supportedSizes: ['720p', '1080p'],
    supportedDurations: secondsBetween(1, longest),
    defaultDuration: 5,
    referenceImageType: 'multiRefOrFirstLast',
    maxReferenceImages: 7,
    taskTypeOverrides: { FIRST_FRAME: fromFirstFrame, MULTI_REF: { label: '参考图(1-7)', minImages: 0 } },
    supportsSound: true,
    supportsVoice: true,
  });

/** The videos of the product's own gateway, where internal ids are upstream names. */
export const productVideos = videoTable(
  veo('veo3.1', 'Veo 3.1', ['TXT2VID', 'IMG2VID', 'FIRST_LAST_FRAME']),
  veo('veo3.1-fast', 'Veo 3.1 Fast', ['TXT2VID', 'IMG2VID', 'FIRST_LAST_FRAME']),
  veo('veo3.1-pro', 'Veo 3.1 Pro', ['TXT2VID', 'IMG2VID', 'FIRST_LAST_FRAME']),
  veo('veo3.1-components', 'Veo 3.1 多图参考', ['TXT2VID', 'IMG2VID']),
  veo('veo3.1-fast-components', 'Veo 3.1 Fast 多图参考', ['TXT2VID', 'IMG2VID']),
  veo('veo_3_1', 'Veo 3.1（优惠）', ['TXT2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME']),
  veo('veo_3_1-fast', 'Veo 3.1 Fast（优惠）', ['TXT2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME']),
  veo('veo_3_1-lite', 'Veo 3.1 Lite（优惠）', ['TXT2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME']),
  video({
    sends: ownRequest,
    onePictureTask: 'IMG2VID',
    locksRatio: ['IMG2VID'],
    id: 'grok-video-3',
    name: 'Grok Video 3',
    capabilities: ['TXT2VID', 'IMG2VID'],
    supportedRatios: ['auto', '3:2', '2:3', '1:1', '16:9', '9:16'],
    supportedSizes: ['480P', '720P'],
    defaultSize: '720P',
    supportedDurations: [6, 10],
    referenceImageType: 'single',
    maxReferenceImages: 1,
  }),
  sora('sora-2', 'Sora 2'),
  sora('sora-2-pro', 'Sora 2 Pro'),
  seedance(
    'doubao-seedance-2-0-special',
    'Seedance 2.0（特价）',
    ['TXT2VID', 'FIRST_LAST_FRAME', 'MULTIMODAL'],
    {
      onePictureTask: 'MULTIMODAL',
      supportedDurations: secondsBetween(4, 15),
      defaultDuration: 5,
      referenceImageType: 'multiRefOrFirstLast',
      maxReferenceImages: 9,
      maxReferenceVideos: 3,
      maxReferenceAudios: 3,
      supportsReferenceAudio: true,
      supportsMixedReference: true,
      supportsSound: true,
    },
  ),
  seedance('doubao-seedance-1-5-pro-251215', 'Seedance 1.5 Pro', ['TXT2VID', 'IMG2VID', 'FIRST_LAST_FRAME'], {
    supportsSound: true,
  }),
  seedance('doubao-seedance-1-0-pro-250528', 'Seedance 1.0 Pro', ['TXT2VID', 'IMG2VID', 'FIRST_LAST_FRAME']),
  seedance('doubao-seedance-1-0-pro-fast-251015', 'Seedance 1.0 Pro Fast', ['TXT2VID', 'IMG2VID']),
  seedance(
    'doubao-seedance-1-0-lite-i2v-250428',
    'Seedance 1.0 Lite',
    ['IMG2VID', 'FIRST_LAST_FRAME', 'MULTI_REF'],
    {
      onePictureTask: 'MULTI_REF',
      referenceImageType: 'multiRefOrFirstLast',
      maxReferenceImages: 4,
      taskTypeOverrides: {
        IMG2VID: fromFirstFrame,
        MULTI_REF: { label: '参考图(1-4)', supportedSizes: ['480p', '720p'], minImages: 0 },
      },
    },
  ),
  vidu('viduq3', 'Vidu Q3', 16),
  vidu('viduq3-mix', 'Vidu Q3 Mix', 16),
  vidu('viduq2', 'Vidu Q2', 10),
  vidu('viduq2-pro', 'Vidu Q2 Pro', 10),
  hailuo('MiniMax-Hailuo-02', 'MiniMax Hailuo 02', ['512P', '768P', '1080P'], true),
  hailuo('MiniMax-Hailuo-2.3', 'MiniMax Hailuo 2.3', ['768P', '1080P'], false),
  kling({ id: 'kling-v3', name: '可灵 3.0', supportsSound: true }, secondsBetween(3, 15)),
  kling({ id: 'kling-v2-6', name: '可灵 2.6', supportsSound: true, supportsVoice: true }, [5, 10]),
  kling({ id: 'kling-v2-5-turbo', name: '可灵 2.5 Turbo' }, [5, 10]),
  { ...klingOmni('kling-v3-omni', '可灵 3.0 Omni', 15, true), takesStoryboard: true },
  klingOmni('kling-video-o1', '可灵 O1', 10, false),
);
