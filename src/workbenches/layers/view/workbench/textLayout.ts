import type { PixelSize } from '@/storage/media/naturalSize';
import type { TextLayerStyle } from '../../stack/records';

type Context = OffscreenCanvasRenderingContext2D;

const fontOf = ({ bold, fontSize, fontFamily }: TextLayerStyle) =>
  `${bold ? 'bold ' : ''}${fontSize}px ${fontFamily}`;

const linesOf = ({ content }: TextLayerStyle) => content.split(/\r?\n/);

const heightOf = (style: TextLayerStyle): number => linesOf(style).length * style.fontSize * style.lineHeight;

/** Some letters reach beyond their own width, as the f of a serif font does at the end of a word. */
const marginOf = ({ fontSize, strokeWidth }: TextLayerStyle) => strokeWidth + fontSize / 8;

function widthOf(style: TextLayerStyle): number {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  if (!context) return 0;
  context.font = fontOf(style);
  return Math.max(...linesOf(style).map(line => context.measureText(line).width));
}

/** The room that a text takes, in pixels of the source picture. */
export function measureText(style: TextLayerStyle): PixelSize {
  const width = widthOf(style);
  return {
    width: width > 0 ? Math.ceil(width + 2 * marginOf(style)) : 1,
    height: Math.ceil(heightOf(style) + 2 * style.strokeWidth),
  };
}

/** The font size at which a text fills this room. */
export function fittingFontSize(style: TextLayerStyle, { width, height }: PixelSize): number {
  const measured = { ...style, fontSize: 100 };
  return Math.floor(100 * Math.min(width / widthOf(measured), height / heightOf(measured)));
}

/** Draws a text, vertically centred on the canvas. */
export function drawText(context: Context, style: TextLayerStyle): void {
  const { width, height } = context.canvas;
  const { align, strokeWidth, strokeColor, color, fontSize, lineHeight } = style;
  const lines = linesOf(style);
  const step = fontSize * lineHeight;
  const margin = marginOf(style);
  const x = { left: margin, center: width / 2, right: width - margin }[align];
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
