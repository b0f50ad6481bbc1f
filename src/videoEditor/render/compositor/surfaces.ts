import type { CanvasSize } from '../../model/project';
import type { TextureSource } from './records';

export function hasSameSize(a: CanvasSize, b: CanvasSize): boolean {
  return a.width === b.width && a.height === b.height;
}

/** An empty offscreen canvas of that size with a context in its first state. `reuse` saves the allocation. */
export function prepareSurface({
  width,
  height,
  reuse,
  unsupported = '当前环境不支持 OffscreenCanvas',
  noContext = '无法获取画布的 2D 上下文',
}: CanvasSize & {
  reuse?: OffscreenCanvas | null;
  unsupported?: string;
  noContext?: string;
}): OffscreenCanvasRenderingContext2D {
  if (typeof OffscreenCanvas === 'undefined') throw new Error(unsupported);
  const canvas = reuse ?? new OffscreenCanvas(width, height);
  if (!hasSameSize(canvas, { width, height })) Object.assign(canvas, { width, height });
  const ctx = canvas.getContext('2d');
  if (!ctx) throw new Error(noContext);
  ctx.reset();
  return ctx;
}

/** The source as a canvas of exactly that size: itself where it is one already. */
export function stageTextureSource({
  source,
  width,
  height,
  label,
  reuse,
}: CanvasSize & { source: CanvasImageSource; label: string; reuse?: OffscreenCanvas | null }): TextureSource {
  if ('getContext' in source && hasSameSize(source, { width, height })) return source;
  const ctx = prepareSurface({
    width,
    height,
    reuse,
    unsupported: `${label} 需要 OffscreenCanvas 支持`,
    noContext: `无法获取 ${label} 的 2D 上下文`,
  });
  ctx.imageSmoothingQuality = 'high';
  ctx.drawImage(source, 0, 0, width, height);
  return ctx.canvas;
}
