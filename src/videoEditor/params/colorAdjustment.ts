import { type ElementParams, readNumberParam } from '../model/params';
import type { ParamDefinition } from './definitions';
import { formatNumber } from './formatNumber';

/** CSS drops the whole filter for one negative factor, which an overshooting keyframe curve can reach. */
const factor = (percent: number) => formatNumber({ value: Math.max(0, percent / 100) });

/** The adjustments in the order in which they are applied. */
const adjustments = [
  {
    key: 'color.brightness',
    label: '亮度',
    min: -100,
    max: 100,
    css: amount => `brightness(${factor(100 + amount)})`,
  },
  {
    key: 'color.contrast',
    label: '对比度',
    min: -100,
    max: 100,
    css: amount => `contrast(${factor(100 + amount)})`,
  },
  {
    key: 'color.saturation',
    label: '饱和度',
    min: -100,
    max: 100,
    css: amount => `saturate(${factor(100 + amount)})`,
  },
  {
    key: 'color.hue',
    label: '色相',
    min: -180,
    max: 180,
    css: value => `hue-rotate(${formatNumber({ value })}deg)`,
  },
  { key: 'color.grayscale', label: '灰度', min: 0, max: 100, css: amount => `grayscale(${factor(amount)})` },
] satisfies { key: string; label: string; min: number; max: number; css(amount: number): string }[];

export const COLOR_PARAM_DEFINITIONS: readonly ParamDefinition[] = adjustments.map(
  ({ key, label, min, max }) => ({ key, label, type: 'number', default: 0, min, max, step: 1 }),
);

export const COLOR_PARAM_KEYS: readonly string[] = adjustments.map(({ key }) => key);

export const NEUTRAL_COLOR_PARAMS: ElementParams = Object.fromEntries(COLOR_PARAM_KEYS.map(key => [key, 0]));

export function joinCssFilters(filters: readonly (string | null | undefined)[]): string | null {
  return filters.filter(Boolean).join(' ') || null;
}

export function colorAdjustmentFilter({ params }: { params: ElementParams | undefined }): string | null {
  return joinCssFilters(
    adjustments.map(({ key, css }) => {
      const amount = readNumberParam(params, key, 0);
      return amount === 0 ? null : css(amount);
    }),
  );
}
