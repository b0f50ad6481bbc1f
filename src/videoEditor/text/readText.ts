import { EDITOR_DEFAULTS } from '../model/defaults';
import {
  type ElementParams,
  readBooleanParam,
  readChoiceParam,
  readNumberParam,
  readTextParam,
} from '../model/params';

export interface TextParams {
  content: string;
  /** For a canvas that is `TEXT_REFERENCE_HEIGHT` tall. */
  fontSize: number;
  fontFamily: string;
  fontWeight: 'normal' | 'bold';
  fontStyle: 'normal' | 'italic';
  textAlign: 'left' | 'center' | 'right';
  textDecoration: 'none' | 'underline' | 'line-through';
  /** In canvas pixels. */
  letterSpacing: number;
  /** A multiple of the font size. */
  lineHeight: number;
}

export interface TextBackground {
  enabled: boolean;
  color: string;
  /** In percent of half the box's shorter side. */
  cornerRadius: number;
  /** The paddings are for the default font size and grow with it; the offsets are canvas pixels. */
  paddingX: number;
  paddingY: number;
  offsetX: number;
  offsetY: number;
}

type WithParams = { element: { params?: ElementParams } };

const defaults = EDITOR_DEFAULTS.text;

export function readTextParams({ element: { params } }: WithParams): TextParams {
  return {
    content: readTextParam(params, 'content', defaults.content),
    fontSize: readNumberParam(params, 'fontSize', defaults.fontSize),
    fontFamily: readTextParam(params, 'fontFamily', defaults.fontFamily),
    fontWeight: readChoiceParam(params, 'fontWeight', ['normal', 'bold'], defaults.fontWeight),
    fontStyle: readChoiceParam(params, 'fontStyle', ['normal', 'italic'], defaults.fontStyle),
    textAlign: readChoiceParam(params, 'textAlign', ['left', 'center', 'right'], defaults.textAlign),
    textDecoration: readChoiceParam(
      params,
      'textDecoration',
      ['none', 'underline', 'line-through'],
      defaults.textDecoration,
    ),
    letterSpacing: readNumberParam(params, 'letterSpacing', defaults.letterSpacing),
    lineHeight: readNumberParam(params, 'lineHeight', defaults.lineHeight),
  };
}

export function readTextBackground({ element: { params } }: WithParams): TextBackground {
  const number = (key: Exclude<keyof TextBackground, 'enabled' | 'color'>) =>
    readNumberParam(params, `background.${key}`, defaults.background[key]);
  return {
    enabled: readBooleanParam(params, 'background.enabled', defaults.background.enabled),
    color: readTextParam(params, 'background.color', defaults.background.color),
    cornerRadius: number('cornerRadius'),
    paddingX: number('paddingX'),
    paddingY: number('paddingY'),
    offsetX: number('offsetX'),
    offsetY: number('offsetY'),
  };
}
