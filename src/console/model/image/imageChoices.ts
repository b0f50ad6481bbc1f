/*
 * Works out what can be chosen for an image model and puts the current choice into words.
 * `imageChoices` turns the lists for the model and task into labelled options.
 * `summarizeImageParams` starts from the same options, so a quality, size or ratio is mentioned
 * only where the model offers it.
 */
import { getEffectiveLists } from '@/generation/rules/modelParams';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import { mjParamRanges } from '@/models/image/midjourney/params';
import type { ParamsContext } from '../records';

const qualityLabels: Record<string, string> = { auto: '自动', low: '低', medium: '中', high: '高' };

/**
 * `1024x1536` reads `1024×1536`; a size without an `x` stays as it is.
 */
const sizeLabel = (size: string) => (size === 'auto' ? '自动' : size.replace('x', '×'));

/** The settings that an image model offers for its task. */
export function imageChoices({ model, taskType }: ParamsContext) {
  const { supportedSizes, supportedRatios } = getEffectiveLists(model.config, taskType);
  // A single value outside `qualityLabels` changes the label for the whole list. Such a value is
  // shown in capitals, so `hd` reads `HD`.
  const { supportedQualities = [] } = model.config;
  return {
    // Some upstreams take their model's version in the quality field.
    qualityLabel: supportedQualities.every(value => value in qualityLabels) ? '画质' : '模型版本',
    qualities: supportedQualities.map(value => ({
      value,
      label: qualityLabels[value] ?? value.toUpperCase(),
    })),
    sizes: supportedSizes.map(value => ({ value, label: sizeLabel(value) })),
    ratios: supportedRatios,
  };
}

export const mjFields = {
  chaos: 'youchuanChaos',
  stylize: 'youchuanStylize',
  weird: 'youchuanWeird',
} as const;

export const customSizeRange = { min: 512, max: 4096 };

export function parseCustomSide(text: string): number {
  // Digits at the start count and the rest is dropped, so `1500px` gives 1500. Then the range
  // applies: 9000 becomes 4096.
  const pixels = Number.parseInt(text, 10);
  return Number.isNaN(pixels) ? 1024 : Math.min(customSizeRange.max, Math.max(customSizeRange.min, pixels));
}

export function summarizeImageParams(ctx: ParamsContext, config: GenerationConfig): string[] {
  const { qualityLabel, qualities, sizes, ratios } = imageChoices(ctx);
  const { supportsCustomDimensions, supportedMjParams = [] } = ctx.model.config;
  const quality = qualities.find(({ value }) => value === config.quality)?.label;
  // A custom size takes the place of both the ratio and the size.
  const frame =
    supportsCustomDimensions && config.enableCustomSize
      ? [`${config.customWidth}×${config.customHeight}`]
      : [ratios.length > 0 && config.aspectRatio, sizes.length > 0 && sizeLabel(config.imageSize)];
  const styles = supportedMjParams.map(name => {
    const value = config[mjFields[name]];
    return value > 0 && `${mjParamRanges[name].shortLabel} ${value}`;
  });
  // Parts that are false, undefined or empty turn into empty arrays, which `flatMap` removes.
  // Parameters at 0 are left out in this way.
  const parts = [
    ...frame,
    quality && (qualityLabel === '画质' ? `${quality}画质` : quality),
    config.enable2k && '2K',
    ...styles,
    config.loraStrength !== 0 && `LoRA ${config.loraStrength}`,
  ].flatMap(part => part || []);
  return parts.length === 0 && supportsCustomDimensions ? ['默认尺寸'] : parts;
}
