import type { ElementType } from '../model/elements';
import type { ParamDefinition } from './definitions';

export const TRANSFORMABLE_ELEMENT_TYPES: readonly ElementType[] = [
  'video',
  'image',
  'text',
  'sticker',
  'graphic',
];

const position = { type: 'number', default: 0, min: -100_000, max: 100_000, step: 1 } as const;
/** A negative scale mirrors. */
const scale = {
  type: 'number',
  default: 1,
  min: 1,
  step: 0.1,
  displayMultiplier: 100,
  allowNegative: true,
} as const;

export const TRANSFORM_PARAM_DEFINITIONS: readonly ParamDefinition[] = [
  { key: 'transform.positionX', label: '位置 X', shortLabel: 'X', ...position },
  { key: 'transform.positionY', label: '位置 Y', shortLabel: 'Y', ...position },
  { key: 'transform.scaleX', label: '水平缩放', shortLabel: 'W', ...scale },
  { key: 'transform.scaleY', label: '垂直缩放', shortLabel: 'H', ...scale },
  // Room for ten turns, so that keyframes can spin an element.
  {
    key: 'transform.rotate',
    label: '旋转',
    shortLabel: '°',
    type: 'number',
    default: 0,
    min: -3600,
    max: 3600,
    step: 0.1,
  },
];
