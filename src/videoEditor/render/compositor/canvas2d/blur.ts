import type { CanvasSize } from '../../../model/project';
import { planBlur, type ShaderPass } from '../passes';
import { fullOutputTransform, placeMaskCanvas } from '../placement';
import type { TextureSource } from '../records';
import { prepareSurface } from '../surfaces';

/** Small, since every pixel costs here. The canvas blurs with boxes of whole pixels, which meet this value well. */
const WORKING_SIGMA = 2.1;

/** Repeats the outermost pixels across the margin. The canvas filter alone would fade the picture's edges out. */
function extendEdges(ctx: OffscreenCanvasRenderingContext2D, margin: number): void {
  const { canvas } = ctx;
  const { width, height } = canvas;
  ctx.imageSmoothingEnabled = false;
  ctx.drawImage(canvas, margin, 0, 1, height, 0, 0, margin, height);
  ctx.drawImage(canvas, width - margin - 1, 0, 1, height, width - margin, 0, margin, height);
  ctx.drawImage(canvas, 0, margin, width, 1, 0, 0, width, margin);
  ctx.drawImage(canvas, 0, height - margin - 1, width, 1, 0, height - margin, width, margin);
}

/** The blurred picture is often smaller than `size`, and is overwritten by the next call. */
export function createBlur() {
  let padded: OffscreenCanvasRenderingContext2D | undefined;
  let blurred: OffscreenCanvasRenderingContext2D | undefined;

  return ({
    source,
    size,
    passes,
  }: {
    source: TextureSource;
    size: CanvasSize;
    passes: readonly ShaderPass[];
  }): TextureSource => {
    if (passes.length === 0) return source;
    const { width, height, sigma } = planBlur({ passes, size, workingSigma: WORKING_SIGMA });
    const margin = Math.ceil(sigma * 3) + 1;

    padded = prepareSurface({
      width: width + 2 * margin,
      height: height + 2 * margin,
      reuse: padded?.canvas,
    });
    padded.translate(margin, margin);
    placeMaskCanvas(padded, source, fullOutputTransform({ width, height }));
    padded.resetTransform();
    extendEdges(padded, margin);

    blurred = prepareSurface({ width, height, reuse: blurred?.canvas });
    blurred.filter = `blur(${sigma}px)`;
    blurred.drawImage(padded.canvas, -margin, -margin);
    return blurred.canvas;
  };
}
