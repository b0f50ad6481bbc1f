import type { Context2D } from '../model/canvas2d';
import { clamp } from '../model/numbers';
import { TEXT_CORNER_RADIUS_MAX, TEXT_CORNER_RADIUS_MIN } from '../params/textParams';
import { applyLetterSpacing, type TextLayout } from './measureText';
import type { TextBackground } from './readText';
import { alignedLeft, textBackgroundRect } from './textRects';

/** Per pixel of the font's size. */
export const TEXT_DECORATION_THICKNESS = 0.07;
/** Above the line's middle, as a share of ascent less descent. */
export const TEXT_STRIKE_POSITION = 0.35;

interface LayoutOnContext {
  ctx: Context2D;
  layout: TextLayout;
  textBaseline?: CanvasTextBaseline;
}

function applyFont({ ctx, layout, textBaseline = 'middle' }: LayoutOnContext): void {
  ctx.font = layout.fontString;
  ctx.textAlign = layout.textAlign;
  ctx.textBaseline = textBaseline;
  applyLetterSpacing({ ctx, letterSpacingPx: layout.letterSpacing });
}

const lineY = (layout: TextLayout, index: number) =>
  index * layout.lineHeightPx - layout.block.visualCenterOffset;

function drawBackground(ctx: Context2D, layout: TextLayout, background: TextBackground): void {
  const rect = textBackgroundRect({ ...layout, background });
  if (!rect || rect.width <= 0 || rect.height <= 0) return;
  const percent = clamp(background.cornerRadius, TEXT_CORNER_RADIUS_MIN, TEXT_CORNER_RADIUS_MAX);
  const radius = ((Math.min(rect.width, rect.height) / 2) * percent) / 100;
  ctx.fillStyle = background.color;
  ctx.beginPath();
  ctx.roundRect(rect.left, rect.top, rect.width, rect.height, radius);
  ctx.fill();
}

function drawDecoration(ctx: Context2D, layout: TextLayout, index: number): void {
  const { textAlign, textDecoration, scaledFontSize } = layout;
  const metrics = layout.lineMetrics[index];
  if (!metrics || textDecoration === 'none') return;

  const thickness = Math.max(1, scaledFontSize * TEXT_DECORATION_THICKNESS);
  const {
    width,
    actualBoundingBoxAscent: ascent = 0.8 * scaledFontSize,
    actualBoundingBoxDescent: descent = 0.2 * scaledFontSize,
  } = metrics;
  const offset =
    textDecoration === 'underline' ? descent + thickness : -(ascent - descent) * TEXT_STRIKE_POSITION;
  ctx.fillRect(alignedLeft({ textAlign, width }), lineY(layout, index) + offset, width, thickness);
}

/** With the text's anchor at the context's origin. */
export function drawTextLayout({
  textColor,
  background,
  backgroundColor,
  ...input
}: LayoutOnContext & {
  textColor: string;
  background?: TextBackground | null;
  backgroundColor?: string;
}): void {
  const { ctx, layout } = input;
  applyFont(input);
  if (background && backgroundColor) drawBackground(ctx, layout, { ...background, color: backgroundColor });

  ctx.fillStyle = textColor;
  for (const [index, line] of layout.lines.entries()) {
    ctx.fillText(line, 0, lineY(layout, index));
    drawDecoration(ctx, layout, index);
  }
}

/** The glyphs' outlines only. */
export function strokeTextLayout({
  strokeColor,
  strokeWidth,
  ...input
}: LayoutOnContext & { strokeColor: string; strokeWidth: number }): void {
  const { ctx, layout } = input;
  applyFont(input);
  ctx.strokeStyle = strokeColor;
  ctx.lineWidth = strokeWidth;
  ctx.lineJoin = 'round';
  ctx.lineCap = 'round';
  for (const [index, line] of layout.lines.entries()) ctx.strokeText(line, 0, lineY(layout, index));
}
