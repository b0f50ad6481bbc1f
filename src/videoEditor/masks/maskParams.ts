/*
 * Holds the limits, defaults and param definitions that the mask types share. Positions and sizes
 * are stored as shares and shown as percentages, while rotation is in degrees.
 */
import type { BaseMaskParams } from '../model/masks';
import type { NumberParamDefinition, ParamDefinition } from '../params/definitions';
import { STROKE_ALIGN_PARAM } from '../params/strokeParams';

/** The least width, height or scale that a drag leaves. */
export const MIN_MASK_SIZE = 0.01;
export const MAX_MASK_FEATHER = 500;

export const DEFAULT_MASK_PARAMS: BaseMaskParams = {
  feather: 0,
  inverted: false,
  strokeColor: '#ffffff',
  strokeWidth: 0,
  strokeAlign: 'center',
  centerX: 0,
  centerY: 0,
  rotation: 0,
};

/**
 * The zeros and `false` here repeat `DEFAULT_MASK_PARAMS`, so a change to one of those defaults
 * must be made in both places.
 */
export const SHARED_MASK_PARAMS: readonly ParamDefinition[] = [
  { key: 'feather', label: '羽化', type: 'number', default: 0, min: 0, max: MAX_MASK_FEATHER, step: 1 },
  { key: 'inverted', label: '反转', type: 'boolean', default: false },
  { key: 'strokeColor', label: '描边颜色', type: 'color', default: DEFAULT_MASK_PARAMS.strokeColor },
  { key: 'strokeWidth', label: '描边宽度', type: 'number', default: 0, min: 0, max: 100, step: 1 },
  STROKE_ALIGN_PARAM,
];

/**
 * `value` is the stored share, but `min` and `max` are on the displayed scale: 0.6 shows as 60,
 * and a least 1 stands for the 0.01 of `MIN_MASK_SIZE`.
 */
function percent(key: string, label: string, value: number, min: number, max: number): NumberParamDefinition {
  return { key, label, type: 'number', default: value, min, max, step: 1, displayMultiplier: 100 };
}

export const CENTER_PARAMS = [percent('centerX', 'X', 0, -100, 100), percent('centerY', 'Y', 0, -100, 100)];
export const WIDTH_PARAM = percent('width', '宽度', 0.6, 1, 500);
export const HEIGHT_PARAM = percent('height', '高度', 0.6, 1, 500);
export const SCALE_PARAM = percent('scale', '缩放', 1, 1, 500);
export const ROTATION_PARAM: NumberParamDefinition = {
  key: 'rotation',
  label: '旋转',
  type: 'number',
  default: 0,
  min: 0,
  max: 360,
  step: 1,
};
