import { getEffectDefinition } from '../effects/effectRegistry';
import { graphicRegistry } from '../graphics/graphicRegistry';
import { EDITOR_DEFAULTS } from '../model/defaults';
import type { TimelineElement } from '../model/elements';
import { BLEND_MODES, type BlendMode, type ElementParams } from '../model/params';
import { VOLUME_DB_MAX, VOLUME_DB_MIN } from '../model/sound';
import { COLOR_PARAM_DEFINITIONS } from './colorAdjustment';
import { type ParamDefinition, withParamDefaults } from './definitions';
import { TEXT_PARAM_DEFINITIONS } from './textParams';
import { TRANSFORM_PARAM_DEFINITIONS } from './transformParams';

const blendModeLabels: Record<BlendMode, string> = {
  normal: '正常',
  darken: '变暗',
  multiply: '正片叠底',
  'color-burn': '颜色加深',
  lighten: '变亮',
  screen: '滤色',
  'plus-lighter': '线性减淡',
  'color-dodge': '颜色减淡',
  overlay: '叠加',
  'soft-light': '柔光',
  'hard-light': '强光',
  difference: '差值',
  exclusion: '排除',
  hue: '色相',
  saturation: '饱和度',
  color: '颜色',
  luminosity: '明度',
};

export const BLENDING_PARAM_DEFINITIONS: readonly ParamDefinition[] = [
  {
    key: 'opacity',
    label: '不透明度',
    shortLabel: '%',
    type: 'number',
    default: 1,
    min: 0,
    max: 100,
    step: 1,
    displayMultiplier: 100,
  },
  {
    key: 'blendMode',
    label: '混合模式',
    type: 'select',
    default: 'normal',
    options: BLEND_MODES.map(value => ({ value, label: blendModeLabels[value] })),
    keyframable: false,
  },
];

export const AUDIO_PARAM_DEFINITIONS: readonly ParamDefinition[] = [
  {
    key: 'volume',
    label: '音量',
    shortLabel: 'dB',
    type: 'number',
    default: EDITOR_DEFAULTS.element.volume,
    min: VOLUME_DB_MIN,
    max: VOLUME_DB_MAX,
    step: 0.1,
  },
  { key: 'muted', label: '静音', type: 'boolean', default: false, keyframable: false },
];

const visual = [...TRANSFORM_PARAM_DEFINITIONS, ...BLENDING_PARAM_DEFINITIONS];
const picture = [...visual, ...COLOR_PARAM_DEFINITIONS];

const definitionsByType = {
  video: [...picture, ...AUDIO_PARAM_DEFINITIONS],
  image: picture,
  sticker: picture,
  text: [...TEXT_PARAM_DEFINITIONS, ...visual],
  audio: AUDIO_PARAM_DEFINITIONS,
};

/** All that can be edited in an element's `params`, in the order in which it is shown. */
export function getElementParamDefinitions(element: TimelineElement): readonly ParamDefinition[] {
  if (element.type === 'graphic') {
    const { definitionId } = element;
    return graphicRegistry.has(definitionId)
      ? [...graphicRegistry.get(definitionId).params, ...picture]
      : picture;
  }
  if (element.type === 'effect') {
    // An effect element is drawn with its params as they are stored.
    return getEffectDefinition(element)?.params.map(param => ({ ...param, keyframable: false })) ?? [];
  }
  return definitionsByType[element.type];
}

/** The element's values without its keyframes. */
export function getElementBaseParams(element: TimelineElement): ElementParams {
  return withParamDefaults(getElementParamDefinitions(element), element.params);
}
