import { EDITOR_DEFAULTS } from '../model/defaults';
import type { ParamDefinition } from './definitions';

/** In percent of half the box's shorter side. */
export const TEXT_CORNER_RADIUS_MIN = 0;
export const TEXT_CORNER_RADIUS_MAX = 100;

const { text } = EDITOR_DEFAULTS;

function choice(
  key: 'textAlign' | 'fontWeight' | 'fontStyle' | 'textDecoration',
  label: string,
  labels: Record<string, string>,
): ParamDefinition {
  const options = Object.entries(labels).map(([value, label]) => ({ value, label }));
  return { key, label, type: 'select', default: text[key], options, keyframable: false };
}

const dependencies = [{ param: 'background.enabled', equals: true }];

function backgroundNumber(
  key: Exclude<keyof typeof text.background, 'enabled' | 'color'>,
  label: string,
  min: number,
  max?: number,
): ParamDefinition {
  return {
    key: `background.${key}`,
    label,
    type: 'number',
    default: text.background[key],
    min,
    max,
    step: 1,
    dependencies,
  };
}

export const TEXT_PARAM_DEFINITIONS: readonly ParamDefinition[] = [
  { key: 'content', label: '内容', type: 'text', default: text.content, keyframable: false },
  { key: 'fontFamily', label: '字体', type: 'font', default: text.fontFamily, keyframable: false },
  { key: 'fontSize', label: '字号', type: 'number', default: text.fontSize, min: 1, step: 1 },
  { key: 'color', label: '颜色', type: 'color', default: text.color },
  choice('textAlign', '对齐方式', { left: '左对齐', center: '居中对齐', right: '右对齐' }),
  choice('fontWeight', '字重', { normal: '常规', bold: '粗体' }),
  choice('fontStyle', '字体样式', { normal: '常规', italic: '斜体' }),
  choice('textDecoration', '文字装饰', { none: '无', underline: '下划线', 'line-through': '删除线' }),
  {
    key: 'letterSpacing',
    label: '字符间距',
    type: 'number',
    default: text.letterSpacing,
    min: -100,
    step: 0.1,
  },
  {
    key: 'lineHeight',
    label: '行高',
    type: 'number',
    default: text.lineHeight,
    min: 0.1,
    step: 0.1,
    pixelsPerUnit: 50,
  },
  {
    key: 'background.enabled',
    label: '启用背景',
    type: 'boolean',
    default: text.background.enabled,
    keyframable: false,
  },
  { key: 'background.color', label: '背景颜色', type: 'color', default: text.background.color, dependencies },
  backgroundNumber('cornerRadius', '背景圆角', TEXT_CORNER_RADIUS_MIN, TEXT_CORNER_RADIUS_MAX),
  backgroundNumber('paddingX', '背景内边距 X', 0),
  backgroundNumber('paddingY', '背景内边距 Y', 0),
  backgroundNumber('offsetX', '背景偏移 X', -100_000),
  backgroundNumber('offsetY', '背景偏移 Y', -100_000),
];
