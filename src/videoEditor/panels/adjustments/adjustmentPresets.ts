import type { ElementParams } from '../../model/params';
import { NEUTRAL_COLOR_PARAMS } from '../../params/colorAdjustment';

export interface AdjustmentPreset {
  id: string;
  name: string;
  /** Every colour param, so that a look replaces the one before it. */
  values: ElementParams;
}

function preset(id: string, name: string, own: Record<string, number>): AdjustmentPreset {
  const values = Object.fromEntries(Object.entries(own).map(([key, value]) => [`color.${key}`, value]));
  return { id, name, values: { ...NEUTRAL_COLOR_PARAMS, ...values } };
}

const original = preset('original', '原图', {});

export const ADJUSTMENT_PRESETS: readonly AdjustmentPreset[] = [
  original,
  preset('vivid', '鲜艳', { saturation: 35, contrast: 12 }),
  preset('soft', '柔和', { saturation: -20, contrast: -10, brightness: 6 }),
  preset('bw', '黑白', { grayscale: 100, contrast: 10 }),
  preset('warm', '暖色', { hue: -12, saturation: 12, brightness: 4 }),
  preset('cool', '冷色', { hue: 14, saturation: 6, brightness: -2 }),
  preset('faded', '褪色', { saturation: -35, contrast: -18, brightness: 10 }),
  preset('contrast', '高对比', { contrast: 40, saturation: 8 }),
];

export function adjustmentPresetParams({ preset }: { preset: AdjustmentPreset }): ElementParams {
  return { ...preset.values };
}

export const originalAdjustmentParams = () => adjustmentPresetParams({ preset: original });
