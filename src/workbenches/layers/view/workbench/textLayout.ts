import type { PixelSize } from '@/storage/media/naturalSize';
import type { TextLayerStyle } from '../../stack/records';

type Context = OffscreenCanvasRenderingContext2D;

const fontOf = ({ bold, fontSize, fontFamily }: TextLayerStyle) =>
  `${bold ? 'bold ' : ''}${fontSize}px ${fontFamily}`;

const linesOf = ({ content }: TextLayerStyle) => content.split(/\r?\n/);

export const heightOf = (style: TextLayerStyle): number =>
  linesOf(style).length * style.fontSize * style.lineHeight;

/** The room that a text takes, in pixels of the source picture. */
export function measureText(style: TextLayerStyle): PixelSize {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  if (!context) return { width: 0, height: 0 };
  context.font = fontOf(style);
  const lines = linesOf(style);
  const widest = Math.max(...lines.map(line => context.measureText(line).width));
  const around = 2 * style.strokeWidth;
  return { width: Math.max(1, Math.ceil(widest + around)), height: Math.ceil(heightOf(style) + around) };
}

/** The font size at which a text fills this room. */
export function fittingFontSize(style: TextLayerStyle, { width, height }: PixelSize): number {
  const measured = measureText({ ...style, fontSize: 100, strokeWidth: 0 });
  return Math.floor(100 * Math.min(width / measured.width, height / measured.height));
}

/** Draws a text, vertically centred on the canvas. */
export function drawText(context: Context, style: TextLayerStyle): void {
  const { width, height } = context.canvas;
  const { align, strokeWidth, strokeColor, color, fontSize, lineHeight } = style;
  const lines = linesOf(style);
  const step = fontSize * lineHeight;
  const x = { left: strokeWidth, center: width / 2, right: width - strokeWidth }[align];
  context.font = fontOf(style);
  context.textAlign = align;
  context.textBaseline = 'middle';
  context.lineJoin = 'round';
  context.strokeStyle = strokeColor;
  context.lineWidth = 2 * strokeWidth;
  context.fillStyle = color;
  for (const [index, line] of lines.entries()) {
    const y = (height - lines.length * step) / 2 + (index + 0.5) * step;
    if (strokeWidth > 0) context.strokeText(line, x, y);
    context.fillText(line, x, y);
  }
}
