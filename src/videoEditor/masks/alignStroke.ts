import type { Context2D } from '../model/canvas2d';
import type { StrokeAlign } from '../model/masks';

/** Cuts the centred stroke on the context down to its inner or outer half, with the shape that `fill` draws. */
export function alignStroke({
  ctx,
  strokeAlign,
  fill,
}: {
  ctx: Context2D;
  strokeAlign: StrokeAlign;
  fill(target: Context2D): void;
}): void {
  if (strokeAlign !== 'inside' && strokeAlign !== 'outside') return;
  // Drawn apart first: each "destination-in" call erases all else, so a second line of text would leave nothing.
  const shape = new OffscreenCanvas(ctx.canvas.width, ctx.canvas.height).getContext('2d');
  if (!shape) return;
  shape.setTransform(ctx.getTransform());
  fill(shape);

  ctx.save();
  ctx.resetTransform();
  ctx.globalCompositeOperation = strokeAlign === 'inside' ? 'destination-in' : 'destination-out';
  ctx.drawImage(shape.canvas, 0, 0);
  ctx.restore();
}
