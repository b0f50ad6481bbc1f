/*
 * Strokes a path centred on, inside or outside its outline, using the line join already set on the
 * context. An outside stroke is made on a canvas of its own, because erasing its inner half in
 * place would also erase the fill.
 */
import type { Context2D } from '../model/canvas2d';
import type { StrokeAlign } from '../model/masks';

export function strokeGraphicPath({
  ctx,
  path,
  strokeWidth,
  strokeAlign,
  strokeColor,
}: {
  ctx: Context2D;
  path: Path2D;
  strokeWidth: number;
  strokeAlign: StrokeAlign;
  strokeColor: string;
}): void {
  if (strokeWidth <= 0) return;

  // A canvas only strokes centred, so a stroke on one side is drawn twice as wide and loses its other half.
  function stroke(target: Context2D): void {
    target.strokeStyle = strokeColor;
    target.lineJoin = ctx.lineJoin;
    target.lineWidth = strokeAlign === 'center' ? strokeWidth : 2 * strokeWidth;
    target.stroke(path);
  }

  if (strokeAlign === 'outside') {
    const band = new OffscreenCanvas(ctx.canvas.width, ctx.canvas.height).getContext('2d');
    if (!band) return;
    band.setTransform(ctx.getTransform());
    stroke(band);
    band.globalCompositeOperation = 'destination-out';
    band.fill(path);
    ctx.save();
    // The band was drawn with the context's transform already, so its pixels are copied one to
    // one.
    ctx.resetTransform();
    ctx.drawImage(band.canvas, 0, 0);
    ctx.restore();
    return;
  }
  ctx.save();
  if (strokeAlign === 'inside') ctx.clip(path);
  stroke(ctx);
  ctx.restore();
}
