import type { ModelConfig } from '../contract/modelConfig';
import type { RunningHubImageModel } from '../image/runningHub/schemas';
import { imageInputsOf, imageOptionsOf } from './imageOptions';
import { modelTable } from './table';

/** The gateway's name for a model, and what sets it apart from its kind. */
interface Entry extends Partial<ModelConfig> {
  apiModelId: string;
}

const image = (id: string, name: string, { apiModelId, ...more }: Entry): ModelConfig => ({
  id,
  name,
  mode: 'IMAGE',
  providers: { parlo: { apiModelId } },
  capabilities: ['TXT2IMG', 'IMG2IMG'],
  ...more,
});

/** A model of the gateway's task API. */
const task = (id: string, name: string, apiModelId: RunningHubImageModel, more: Partial<ModelConfig> = {}) =>
  image(id, name, {
    apiModelId,
    imageSupplier: 'runninghub',
    ...imageOptionsOf(apiModelId),
    ...imageInputsOf(apiModelId),
    ...more,
  });

/** `sibling` is the same model on the task API, which takes the same ratios and sizes. */
const gemini = (
  id: string,
  name: string,
  apiModelId: string,
  sibling: RunningHubImageModel,
  more: Partial<ModelConfig> = {},
) =>
  image(id, name, {
    apiModelId,
    ...imageOptionsOf(sibling),
    referenceImageType: 'multiRef',
    maxReferenceImages: 14,
    ...more,
  });

const flash = 'rhart-image-n-g31-flash';
const pro = 'rhart-image-n-pro';
const first = 'rhart-image-v1';

const gpt = (id: string, name: string, apiModelId: string, more: Partial<ModelConfig> = {}) =>
  image(id, name, {
    apiModelId,
    ...imageOptionsOf('rhart-image-g-2-official'),
    ratioApiFormat: 'resolution',
    referenceImageType: 'multiRef',
    maxReferenceImages: 10,
    ...more,
  });

const seedream = (id: string, name: string, apiModelId: string, supportedSizes: string[]) =>
  image(id, name, {
    apiModelId,
    supportedRatios: ['1:1', '16:9', '9:16', '4:3', '3:4', '3:2', '2:3', '21:9'],
    ratioApiFormat: 'resolution',
    supportedSizes,
    defaultSize: '2K',
    referenceImageType: 'multiRef',
    maxReferenceImages: 10,
    fitsAnyCount: true,
  });

/** For models that are no longer offered, but that nodes of earlier versions still name. */
const retired = { hidden: true };
const special = { fitsAnyCount: true };

/** The images of the maker's gateway, by price: low (lp), special (sp), official (o2, o). */
export const makerImages = modelTable(
  task('parlo-image-2-lp', '全能图片G2（低价）', 'rhart-image-g-2'),
  task('parlo-image-2-5-lp', '全能图片G2.5（低价）', 'rhart-image-g-2.5-sunburst'),
  gpt('parlo-gpt-image-2', '全能图片G2（特价）', 'gpt-image-2'),
  gpt('parlo-gpt-image-2-5', '全能图片G2.5（特价）', 'gpt-image-2.5'),
  gpt('parlo-image-2-tj', '全能图片G2（特价）', 'gpt-image-2[tj]', retired),
  task('parlo-image-2-o2', '全能图片G2（官1）', 'rhart-image-g-2-official'),
  gpt('parlo-image-2-o', '全能图片G2（官）', 'gpt-image-2[o]'),

  seedream('doubao-seedream-4-5-o', 'seedream4.5（官）', 'doubao-seedream-4.5[o]', ['2K', '4K']),
  seedream('doubao-seedream-5-0-pro-o', 'seedream5.0-pro（官）', 'doubao-seedream-5.0-pro[o]', ['1K', '2K']),
  seedream('doubao-seedream-5-0-lite-o', 'seedream5.0-lite（官）', 'doubao-seedream-5.0-lite[o]', [
    '2K',
    '4K',
  ]),

  task('parlo-banana-2-lp', '香蕉2（低价）', flash, {
    taskTypeOverrides: { IMG2IMG: { promptMax: 20_000 } },
  }),
  task('parlo-banana-pro-lp', '香蕉Pro（低价）', pro),
  task('parlo-banana-1-lp', '香蕉1（低价）', first),
  gemini('parlo-banana-2-sp', '香蕉2（特价）', 'gemini-3.1-flash-image-preview', flash, special),
  gemini('parlo-banana-2-1-sp', '香蕉2.1（特价）', 'gemini-nano-banana-2.1', flash, special),
  gemini('parlo-banana-pro-sp', '香蕉Pro（特价）', 'gemini-3-pro-image-preview', pro, special),
  gemini('parlo-banana-1-sp', '香蕉1（特价）', 'gemini-2.5-flash-image-preview', first, special),
  gemini(
    'gemini-3.1-flash-image-preview-tj',
    '香蕉2（特价）',
    'gemini-3.1-flash-image-preview[tj]',
    flash,
    retired,
  ),
  gemini('gemini-3-pro-image-preview-tj', '香蕉Pro（特价）', 'gemini-3-pro-image-preview[tj]', pro, retired),
  task('parlo-banana-2-o2', '香蕉2（官1）', 'rhart-image-n-g31-flash-official'),
  task('parlo-banana-pro-o2', '香蕉Pro（官1）', 'rhart-image-n-pro-official'),
  task('parlo-banana-1-o2', '香蕉1（官1）', 'rhart-image-v1-official'),
  gemini('gemini-3.1-flash-image-preview-o', '香蕉2（官）', 'gemini-3.1-flash-image-preview[o]', flash),
  gemini('gemini-3-pro-image-preview-o', '香蕉Pro（官）', 'gemini-3-pro-image-preview[o]', pro),
  gemini('gemini-2.5-flash-image-preview-o', '香蕉1（官）', 'gemini-2.5-flash-image-preview[o]', first),

  task('parlo-image-quality-o', '狗可高质量生图（官）', 'rhart-imagine-image-quality'),
  task('parlo-image-x-o', '狗可image（官）', 'rhart-image-x-official'),
  task('parlo-image-g-lp', '狗可image（低价）', 'rhart-image-g'),

  task('parlo-youchuan-v7', '悠船V7', 'youchuan-text-to-image-v7'),
  task('parlo-youchuan-niji7', '悠船niji7', 'youchuan-text-to-image-niji7'),
  task('parlo-youchuan-v81', '悠船V8.1', 'youchuan-text-to-image-v81'),
  task('parlo-youchuan-v82', '悠船V8.2', 'youchuan-text-to-image-v82'),
  image('parlo-youchuan-v82-sp', '悠船V8.2（特价）', {
    apiModelId: 'mj_imagine',
    capabilities: ['TXT2IMG'],
    ...imageOptionsOf('youchuan-text-to-image-v82'),
    supportsHd: false,
    fixedImageCount: 4,
    referenceImageType: 'none',
  }),

  task('parlo-z-image-turbo', 'Z-Image Turbo', 'rhart-image-z-image-turbo'),
  task('parlo-z-image-turbo-lora', 'Z-Image Turbo LoRA', 'rhart-image-z-image-turbo-lora'),

  task('parlo-wan-image-2-7', '万相 2.7', 'wan-2.7-image-edit', { capabilities: ['IMG2IMG'] }),
  task('parlo-wan-image-2-7-pro', '万相 2.7 Pro', 'alibaba-wan-2.7-image-edit-pro', {
    capabilities: ['IMG2IMG'],
  }),
);
