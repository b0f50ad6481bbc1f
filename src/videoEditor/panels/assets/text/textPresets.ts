/*
 * Holds the table of text presets and turns one of them into the name and params of a text
 * element. The table keeps font sizes that suit the cards and positions as fractions of the
 * canvas. `resolveTextPreset` converts both for a given canvas, so the same preset works in wide,
 * square and tall pictures.
 */
import type { ElementParams } from '../../../model/params';
import type { CanvasSize } from '../../../model/project';
import { usualFontSize as usualCaptionSize } from '../../captions/captionElements';

export interface TextPreset {
  /**
   * Must be unique: it is the card's React key and part of the drag id, and the tests look presets
   * up by it.
   */
  id: string;
  name: string;
  /**
   * Flat, with dotted keys for the background, so groups of params can be spread together without
   * one replacing another's nested object.
   */
  params: ElementParams;
  /** In fractions of the canvas, from its centre to the right and downwards. */
  position?: { xRatio?: number; yRatio?: number };
}

/**
 * Used by the panel while no project is active.
 */
export const DEFAULT_PRESET_CANVAS_SIZE: CanvasSize = { width: 1920, height: 1080 };

/** The font size of a preset that names none. */
const usualFontSize = 15;

const centred = { textAlign: 'center' };
/**
 * Includes the centring, so a preset that spreads `bold` doesn't need `centred` as well.
 */
const bold = { ...centred, fontWeight: 'bold' };

/**
 * The radius key is left out when no radius is given, while a radius of 0 is kept.
 */
const background = (color: string, paddingX: number, paddingY: number, cornerRadius?: number) => ({
  'background.enabled': true,
  'background.color': color,
  'background.paddingX': paddingX,
  'background.paddingY': paddingY,
  ...(cornerRadius !== undefined && { 'background.cornerRadius': cornerRadius }),
});

/**
 * Black at about 70% opacity: the last two hex digits, B3, are 179 of 255.
 */
const darkBar = background('#000000B3', 24, 10);

/**
 * The panel shows the cards in this order. A preset without `position` gets no transform params,
 * and an entry that names only `yRatio` leaves the horizontal position unset.
 */
export const TEXT_PRESETS: readonly TextPreset[] = [
  { id: 'default', name: '默认文字', params: { content: '默认文字' } },
  {
    id: 'title',
    name: '标题',
    params: { content: '标题', fontSize: 48, ...bold },
    position: { yRatio: -0.25 },
  },
  {
    id: 'subtitle-bar',
    name: '字幕条',
    params: { content: '字幕', fontSize: 22, ...centred, ...darkBar },
    position: { yRatio: 0.4 },
  },
  {
    id: 'caption',
    name: '说明文字',
    params: { content: '说明文字', fontSize: 16, textAlign: 'left' },
    position: { xRatio: -0.2, yRatio: 0.35 },
  },
  {
    id: 'headline',
    name: '大标题',
    params: { content: '大标题', fontSize: 72, ...bold, letterSpacing: 4 },
    position: { yRatio: -0.2 },
  },
  {
    id: 'subheading',
    name: '副标题',
    params: { content: '副标题', fontSize: 28, ...centred, color: '#D9D9D9', letterSpacing: 2 },
    position: { yRatio: -0.1 },
  },
  {
    id: 'highlight',
    name: '高亮标题',
    params: { content: '高亮标题', fontSize: 48, ...bold, color: '#FFD54A' },
    position: { yRatio: -0.25 },
  },
  {
    id: 'label',
    name: '白底标签',
    params: { content: '标签', fontSize: 20, ...bold, color: '#111111', ...background('#FFFFFF', 16, 6, 6) },
    position: { xRatio: -0.35, yRatio: -0.4 },
  },
  {
    id: 'accent-block',
    name: '强调色块',
    params: { content: '重点', fontSize: 32, ...bold, color: '#FFFFFF', ...background('#E5484D', 20, 8, 4) },
  },
  {
    id: 'quote',
    name: '引言',
    params: {
      content: '“引言”',
      fontSize: 30,
      ...centred,
      fontStyle: 'italic',
      color: '#EDEDED',
      lineHeight: 1.5,
    },
  },
  {
    id: 'corner-tag',
    name: '角标',
    params: {
      content: '角标',
      fontSize: 14,
      textAlign: 'left',
      color: '#FFFFFF',
      ...background('#00000099', 10, 4, 4),
    },
    position: { xRatio: -0.42, yRatio: -0.44 },
  },
  {
    id: 'underline-emphasis',
    name: '下划线强调',
    params: { content: '下划线强调', fontSize: 36, ...bold, textDecoration: 'underline' },
  },
  {
    id: 'spaced-caption',
    name: '宽字距说明',
    params: { content: '宽 字 距 说 明', fontSize: 22, ...centred, letterSpacing: 8, color: '#CCCCCC' },
    position: { yRatio: 0.3 },
  },
  {
    id: 'bottom-bar-yellow',
    name: '黄字字幕',
    params: { content: '黄字字幕', fontSize: 24, ...bold, color: '#FFE270', ...darkBar },
    position: { yRatio: 0.4 },
  },
];

/** The name and params of the element that a preset makes on a canvas of this size. */
export function resolveTextPreset({
  preset: { name, params, position: { xRatio, yRatio } = {} },
  canvasSize,
}: {
  preset: TextPreset;
  canvasSize: CanvasSize;
}): { name: string; params: ElementParams } {
  // The sizes in the table suit the cards. In a picture they would leave the frame, a narrow one above all. Small
  // ones stay as readable as captions.
  const aspect = canvasSize.width / canvasSize.height;
  // At 16:9 or wider both factors below are 1, so the title's 48 becomes 16 and the subheading's
  // 28 becomes 9 after rounding.
  const size = Number(params.fontSize ?? usualFontSize) / 3;
  // The milder reduction, capped at the usual caption size. On 1080 × 1920 the aspect is 0.5625,
  // so a title gets 16 × 0.5625 = 9 here, or the caption size if that is smaller.
  const readable = Math.min(size * Math.min(1, aspect), usualCaptionSize(canvasSize));
  // The stronger reduction gives the same title 16 × 0.316, about 5. Taking the larger value lets
  // the text shrink that far only while it stays at least `readable`; big titles whose strong
  // reduction is still above the caption size keep that result.
  const fontSize = Math.round(Math.max(size * Math.min(1, (aspect * 9) / 16), readable));
  // `fontSize` has to follow the spread params, or the table's value would win. Ratios become
  // whole pixels from the centre: -0.25 on a height of 1080 gives -270. They are compared with
  // undefined, so a ratio of 0 still sets a position.
  return {
    name,
    params: {
      ...params,
      fontSize,
      ...(xRatio !== undefined && { 'transform.positionX': Math.round(xRatio * canvasSize.width) }),
      ...(yRatio !== undefined && { 'transform.positionY': Math.round(yRatio * canvasSize.height) }),
    },
  };
}
