import type { ModelConfig } from '../contract/modelConfig';
import type { RunningHubImageModel } from '../image/runningHub/schemas';
import { imageOptionsOf } from './imageOptions';
import { modelTable } from './table';

const image = (model: Omit<ModelConfig, 'mode'>): ModelConfig => ({
  mode: 'IMAGE',
  providers: { tavrel: {} },
  capabilities: ['TXT2IMG', 'IMG2IMG'],
  referenceImageType: 'multiRef',
  maxReferenceImages: 10,
  fitsAnyCount: true,
  ...model,
});

const supportedRatios = ['1:1', '16:9', '9:16', '4:3', '3:4', '3:2', '2:3', '21:9'];

/** The options of the same model on the maker's task API. */
const nanoBanana = (sibling: RunningHubImageModel) => ({
  ...imageOptionsOf(sibling),
  maxReferenceImages: 14,
});
const gpt = {
  ...imageOptionsOf('rhart-image-g-2-official'),
  ratioApiFormat: 'resolution',
  fitsAnyCount: false,
} as const;

/**
 * A model that both gateways know by the same name, but offer under other ids. Requests and older nodes use the name
 * itself, which leads them to the chosen gateway.
 */
const shared = (id: string, name: string, options: Partial<ModelConfig>) =>
  image({ id, name, providers: { parlo: {}, tavrel: {} }, ...options, fitsAnyCount: false, hidden: true });

const seedream = (id: string, name: string, more: Partial<ModelConfig> = {}) =>
  image({ id, name, supportedRatios, ratioApiFormat: 'resolution', supportedSizes: ['2K', '4K'], ...more });

const midjourney = (id: string, name: string) =>
  image({ id, name, providers: { midjourney: {} }, supportedRatios, maxReferenceImages: 5 });

/** The images of the product's own gateway, where internal ids are upstream names. */
export const productImages = modelTable(
  // The console falls back to this model on whichever gateway is chosen.
  image({
    id: 'nano-banana-pro',
    name: 'Nano Banana Pro',
    providers: { tavrel: {}, parlo: { apiModelId: 'gemini-3-pro-image-preview' } },
    ...nanoBanana('rhart-image-n-pro'),
  }),
  image({ id: 'gpt-image-2-all', name: 'GPT Image 2', ...gpt }),
  image({ id: 'gpt-image-1.5-all', name: 'GPT Image 1.5', ...gpt }),
  shared('gpt-image-2', 'GPT Image 2', gpt),
  shared('gemini-3-pro-image-preview', 'Gemini 3 Pro Image', nanoBanana('rhart-image-n-pro')),
  shared('gemini-3.1-flash-image-preview', 'Gemini 3.1 Flash Image', nanoBanana('rhart-image-n-g31-flash')),
  shared('gemini-2.5-flash-image-preview', 'Gemini 2.5 Flash Image', nanoBanana('rhart-image-v1')),
  seedream('doubao-seedream-5-0-260128', 'Seedream 5.0'),
  seedream('doubao-seedream-4-5-251128', 'Seedream 4.5'),
  seedream('doubao-seedream-4-0-250828', 'Seedream 4.0'),
  seedream('doubao-seedream-3-0-t2i-250415', 'Seedream 3.0', {
    capabilities: ['TXT2IMG'],
    referenceImageType: 'none',
    supportedSizes: ['1K', '2K'],
  }),
  ...['4.5', '4.1', '4.0'].map(version =>
    image({
      id: `jimeng-${version}`,
      name: `即梦 ${version}`,
      supportedRatios,
      supportedSizes: ['1K', '2K', '4K'],
    }),
  ),
  image({
    id: 'qwen-image-edit-2509',
    name: '千问图像编辑',
    capabilities: ['IMG2IMG'],
    referenceImageType: 'single',
    maxReferenceImages: 1,
  }),
  image({
    id: 'z-image-turbo',
    name: 'Z-Image Turbo',
    capabilities: ['TXT2IMG'],
    referenceImageType: 'none',
    supportedRatios,
    ratioApiFormat: 'resolution',
    supportedSizes: ['1K', '2K'],
  }),
  midjourney('midjourney-v6', 'Midjourney V6'),
  midjourney('midjourney-v6-raw', 'Midjourney V6 Raw'),
  midjourney('midjourney-niji-6', 'Niji 6'),
);
