import type { CatalogModelConfig } from '../catalogue/modelCatalog';

const isKlingOmniModel = (id: string) => id === 'kling-video-o1' || id === 'kling-v3-omni';

const klingIds = ['kling-v2-5-turbo', 'kling-v2-6', 'kling-v3'];
const gptImageIds = [
  'gpt-image-1.5-all',
  'gpt-image-2',
  'gpt-image-2-all',
  'parlo-gpt-image-2',
  'parlo-gpt-image-2-5',
  'parlo-image-2-o',
  'parlo-image-2-tj',
];

/** The families that a model belongs to. */
export function getVideoModelFlags(
  model: { id: string; config?: CatalogModelConfig } | undefined,
  modelId = model?.id ?? '',
) {
  const { id = '', config } = model ?? {};
  const isSelected = (name: string, ...channels: string[]) =>
    ['', ...channels].some(channel => modelId === name + channel);
  const isKlingOmni = isKlingOmniModel(modelId);
  return {
    isSora2: id.startsWith('sora-'),
    isVeo31: id.startsWith('veo3.1') && !id.includes('components'),
    isVeo31Components: id.startsWith('veo3.1') && id.includes('components'),
    isTavrelVeo: id.startsWith('veo_'),
    isKling: isKlingOmni || klingIds.includes(modelId),
    isKlingOmni,
    isGrokVideo: id === 'grok-video-3',
    isWan: id.startsWith('wan'),
    isRunningHubVideo: config?.videoSupplier === 'runninghub',
    isRunningHubImage: config?.imageSupplier === 'runninghub',
    isMiniMaxHailuo: id.startsWith('MiniMax-Hailuo'),
    isGemini3Pro: isSelected('gemini-3-pro-image-preview', '-o', '-tj'),
    isGemini25Flash: isSelected('gemini-2.5-flash-image-preview', '-o'),
    isGemini31Flash: isSelected('gemini-3.1-flash-image-preview', '-o', '-tj'),
    isGptImage15: gptImageIds.includes(id),
  };
}

export type ModelDetectionFlags = ReturnType<typeof getVideoModelFlags>;
