import { sampleParams } from '../animation/resolveParams';
import type { Rect } from '../geometry/points';
import type { Context2D } from '../model/canvas2d';
import { EDITOR_DEFAULTS } from '../model/defaults';
import type { TextElement } from '../model/elements';
import type { MediaTime } from '../model/time';
import { withParamDefaults } from '../params/definitions';
import { TEXT_PARAM_DEFINITIONS } from '../params/textParams';
import { readTextBackground, readTextParams, type TextBackground, type TextParams } from './readText';
import { type TextBlock, textVisualRect } from './textRects';

/** Font sizes are given for a canvas of this height, so that a text keeps its share of any picture. */
export const TEXT_REFERENCE_HEIGHT = 90;

export interface TextStyleMetrics extends Pick<TextParams, 'letterSpacing' | 'textAlign' | 'textDecoration'> {
  scaledFontSize: number;
  fontString: string;
  lineHeightPx: number;
  /** The font size over the default one. */
  fontSizeRatio: number;
}

export interface TextLayout extends TextStyleMetrics {
  lines: string[];
  lineMetrics: TextMetrics[];
  block: TextBlock;
}

export interface ElementTextLayout extends TextLayout {
  resolvedBackground: TextBackground;
  visualRect: Rect;
}

let measureContext: Context2D | null = null;

/** One context serves all measuring: whoever uses it leaves its state as it was. */
export function getTextMeasureContext(): Context2D {
  if (typeof OffscreenCanvas !== 'undefined') measureContext ??= new OffscreenCanvas(1, 1).getContext('2d');
  if (typeof document !== 'undefined') measureContext ??= document.createElement('canvas').getContext('2d');
  if (!measureContext) throw new Error('Failed to create text measurement context');
  return measureContext;
}

export function applyLetterSpacing({
  ctx,
  letterSpacingPx,
}: {
  ctx: Context2D;
  letterSpacingPx: number;
}): void {
  if ('letterSpacing' in ctx) ctx.letterSpacing = `${letterSpacingPx}px`;
}

export function measureTextStyle({
  text,
  canvasHeight,
}: {
  text: TextParams;
  canvasHeight: number;
}): TextStyleMetrics {
  // A keyframe curve may overshoot below zero, and a context ignores a font with such a size.
  const fontSize = Math.max(0, text.fontSize);
  const scaledFontSize = (fontSize * canvasHeight) / TEXT_REFERENCE_HEIGHT;
  const family = text.fontFamily.replace(/["\\]/g, '\\$&');
  return {
    scaledFontSize,
    fontString: `${text.fontStyle} ${text.fontWeight} ${scaledFontSize}px "${family}", sans-serif`,
    letterSpacing: text.letterSpacing,
    lineHeightPx: scaledFontSize * text.lineHeight,
    fontSizeRatio: fontSize / EDITOR_DEFAULTS.text.fontSize,
    textAlign: text.textAlign,
    textDecoration: text.textDecoration,
  };
}

/** Lines break at line feeds only. */
export function measureTextLayout({
  text,
  canvasHeight,
  ctx,
}: {
  text: TextParams;
  canvasHeight: number;
  ctx: Context2D;
}): TextLayout {
  const style = measureTextStyle({ text, canvasHeight });
  const lines = text.content.split('\n');

  ctx.save();
  ctx.font = style.fontString;
  ctx.textBaseline = 'middle';
  applyLetterSpacing({ ctx, letterSpacingPx: style.letterSpacing });
  const lineMetrics = lines.map(line => ctx.measureText(line));
  ctx.restore();

  const block = {
    visualCenterOffset: ((lines.length - 1) * style.lineHeightPx) / 2,
    height: lines.length * style.lineHeightPx,
    maxWidth: Math.max(0, ...lineMetrics.map(({ width }) => width)),
  };
  return { ...style, lines, lineMetrics, block };
}

/** The layout with every keyframed size, spacing and background value as it is at `localTime`. */
export function layoutTextElement({
  element,
  canvasHeight,
  localTime,
  ctx,
}: {
  element: Pick<TextElement, 'params' | 'animations'>;
  canvasHeight: number;
  localTime: MediaTime;
  ctx: Context2D;
}): ElementTextLayout {
  const params = sampleParams({
    params: withParamDefaults(TEXT_PARAM_DEFINITIONS, element.params),
    animations: element.animations,
    localTime,
  });
  const layout = measureTextLayout({ text: readTextParams({ element: { params } }), canvasHeight, ctx });
  const background = readTextBackground({ element: { params } });
  return { ...layout, resolvedBackground: background, visualRect: textVisualRect({ ...layout, background }) };
}

/** A centred text without background, in a picture of that height. */
export function measureTextBlock({
  params,
  height,
}: {
  params: Omit<TextParams, 'textAlign'>;
  height: number;
}): {
  layout: TextLayout;
  intrinsicWidth: number;
  intrinsicHeight: number;
} {
  const text = readTextParams({ element: { params: { ...params, textAlign: 'center' } } });
  const layout = measureTextLayout({ text, canvasHeight: height, ctx: getTextMeasureContext() });
  return {
    layout,
    intrinsicWidth: Math.max(1, layout.block.maxWidth),
    intrinsicHeight: Math.max(1, layout.block.height),
  };
}
