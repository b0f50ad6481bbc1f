import type { Context2D } from '../../model/canvas2d';
import type { CanvasSize } from '../../model/project';
import type { CompositorFrame, CompositorItem, LayerTransform, TextureSource } from './records';

export function fullOutputTransform({ width, height }: CanvasSize): LayerTransform {
  return {
    centerX: width / 2,
    centerY: height / 2,
    width,
    height,
    rotationDegrees: 0,
    flipX: false,
    flipY: false,
  };
}

/** Below half its size a picture shimmers unless it is averaged first, which costs too much to do always. */
export function needsAveraging({ from, to }: { from: CanvasSize; to: CanvasSize }): boolean {
  return to.width * 2 < from.width || to.height * 2 < from.height;
}

/** Layers and their masks are both placed by this, so they line up. */
export function placeMaskCanvas(ctx: Context2D, canvas: TextureSource, transform: LayerTransform): void {
  const { centerX, centerY, width, height, rotationDegrees, flipX, flipY } = transform;
  ctx.save();
  ctx.imageSmoothingQuality = needsAveraging({ from: canvas, to: transform }) ? 'medium' : 'low';
  ctx.translate(centerX, centerY);
  ctx.rotate((rotationDegrees * Math.PI) / 180);
  ctx.scale(flipX ? -1 : 1, flipY ? -1 : 1);
  ctx.drawImage(canvas, -width / 2, -height / 2, width, height);
  ctx.restore();
}

function hidesAllBelow(item: CompositorItem, output: CanvasSize): boolean {
  if (item.type !== 'layer' || !item.isOpaque || item.opacity < 1) return false;
  if (item.mask || item.blendMode !== 'normal' || item.effectPassGroups.length > 0) return false;
  const { centerX, centerY, width, height, rotationDegrees } = item.transform;
  return (
    rotationDegrees === 0 &&
    width / 2 >= Math.max(centerX, output.width - centerX) &&
    height / 2 >= Math.max(centerY, output.height - centerY)
  );
}

/** The items that leave a trace in the picture, and whether the first of them fills it. */
export function findVisibleItems(frame: CompositorFrame): { items: CompositorItem[]; isCovered: boolean } {
  const cover = frame.items.findLastIndex(item => hidesAllBelow(item, frame));
  const items = frame.items
    .slice(Math.max(0, cover))
    .filter(
      item =>
        item.type !== 'layer' || (item.opacity > 0 && item.transform.width > 0 && item.transform.height > 0),
    );
  return { items, isCovered: cover >= 0 };
}
