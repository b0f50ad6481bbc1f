/** Internal ids of models that are treated apart. */

/** The image model of a newcomer. */
export const DEFAULT_IMAGE_MODEL = 'parlo-image-2-lp';

/** Pickers offer these only when the back end's settings say so. */
export const hiddenByDefaultModelIds: readonly string[] = [
  'parlo-banana-2-sp',
  'parlo-banana-pro-sp',
  'parlo-banana-1-sp',
  'parlo-gpt-image-2',
  'parlo-gpt-image-2-5',
  'gemini-3.1-flash-image-preview-o',
  'gemini-3-pro-image-preview-o',
  'gemini-2.5-flash-image-preview-o',
  'parlo-youchuan-v82-sp',
];

/** The catalogue makes no entry of these from the definitions. */
export const excludedCatalogModelIds: readonly string[] = [
  'jimeng-seedance-2',
  'jimeng-video-3-fast',
  'kling-advanced-lip-sync',
  'wan2.5-i2v-preview',
];

/** Models that take a size in pixels beside the preset. */
export const gptImageModelIds: readonly string[] = [
  'gpt-image-1.5-all',
  'gpt-image-2',
  'gpt-image-2.5',
  'gpt-image-2-all',
  'gpt-image-2[o]',
  'gpt-image-2[tj]',
];
