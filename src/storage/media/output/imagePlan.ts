import type { PixelSize } from '../naturalSize';
import { drawFiltered } from './drawFiltered';
import { type AdjustParams, gradingToCssFilter, paintVignetteAndSoftLight } from './grading';

/** How one picture is made of others, as data: the same job draws the same pixels in a worker and on the page. */

export interface PixelRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** With the two points as opposite corners. */
export const rectBetween = (a: { x: number; y: number }, b: { x: number; y: number }): PixelRect => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  w: Math.abs(a.x - b.x),
  h: Math.abs(a.y - b.y),
});

export interface ImagePiece {
  /** 0 is the main picture, n the n-th extra one. */
  source: number;
  /** The whole picture when absent. It covers `dest`, cropped around its centre. */
  rect?: PixelRect;
  dest: PixelRect;
}

interface DrawingJob {
  width: number;
  height: number;
  /** Applies while the pieces are drawn; what is left out is the identity's. */
  matrix?: Partial<Record<'a' | 'b' | 'c' | 'd' | 'e' | 'f', number>>;
  /** Without one the ground is transparent, which a JPEG saves as black. */
  background?: string;
  adjust?: Partial<AdjustParams>;
  /** Without pieces the main picture is drawn once, at the origin. */
  pieces?: ImagePiece[];
}

export interface ImageOutputJob extends DrawingJob {
  type: string;
  quality?: number;
}

/** For a picture that is drawn next, not stored. */
export interface BitmapOutputJob extends DrawingJob {
  output: 'bitmap';
}

export interface ImagePlanInfo {
  width: number;
  height: number;
  type: string;
}

export interface PlanImage {
  source: CanvasImageSource;
  /** The width of the picture itself: `source` may have fewer pixels. */
  width: number;
  height: number;
}

/** Larger canvases fail on some graphics cards. */
const defaultMaxEdge = 16_384;

/** Whole pixels within `maxEdge`, never enlarged. A `scale` of 1 means unchanged. */
export function fitOutputSize(width: number, height: number, maxEdge = defaultMaxEdge) {
  const scale = Math.min(1, maxEdge / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  return { width: scaled(width), height: scaled(height), scale };
}

function openCanvas(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
  context.imageSmoothingQuality = 'high';
  return context;
}

function drawPiece(
  context: OffscreenCanvasRenderingContext2D,
  image: PlanImage,
  { dest, rect = { x: 0, y: 0, w: image.width, h: image.height } }: Omit<ImagePiece, 'source'>,
) {
  const cover = Math.max(dest.w / rect.w, dest.h / rect.h);
  const [w, h] = [dest.w / cover, dest.h / cover];
  const [x, y] = [rect.x + (rect.w - w) / 2, rect.y + (rect.h - h) / 2];
  context.drawImage(image.source, x, y, w, h, dest.x, dest.y, dest.w, dest.h);
}

/**
 * An extra picture at the size at which the job draws it, so that a job with many never holds them all in full.
 * Nothing for one that is drawn several times, in part or larger than it is.
 */
export function shrinkExtra(image: PlanImage, index: number, job: DrawingJob): PlanImage | undefined {
  const [piece, ...others] = (job.pieces ?? []).filter(({ source }) => source === index);
  if (!piece || piece.rect || others.length > 0) return undefined;
  const scale = Math.hypot(job.matrix?.a ?? 1, job.matrix?.b ?? 0);
  const width = Math.max(1, Math.round(piece.dest.w * scale));
  const height = Math.max(1, Math.round(piece.dest.h * scale));
  if (width * height >= image.width * image.height) return undefined;
  const context = openCanvas(width, height);
  drawPiece(context, image, { dest: { x: 0, y: 0, w: width, h: height } });
  return { source: context.canvas.transferToImageBitmap(), width, height };
}

/** Lies over the picture, untransformed. Several bitmaps are strips of one, each below the one before. */
export type ImageOverlay = ImageBitmap | ImageBitmap[];

/** Draws a job. `images` are the main picture and the extra ones. */
export function drawImagePlan(
  job: ImageOutputJob,
  images: PlanImage[],
  overlay?: ImageOverlay | Promise<ImageOverlay>,
): Promise<Blob>;
export function drawImagePlan(
  job: ImageOutputJob | BitmapOutputJob,
  images: PlanImage[],
  overlay?: ImageOverlay | Promise<ImageOverlay>,
): Promise<Blob | ImageBitmap>;
export async function drawImagePlan(
  job: ImageOutputJob | BitmapOutputJob,
  images: PlanImage[],
  overlay: ImageOverlay | Promise<ImageOverlay> = [],
): Promise<Blob | ImageBitmap> {
  const context = openCanvas(job.width, job.height);
  const { canvas } = context;
  if (job.background) {
    context.fillStyle = job.background;
    context.fillRect(0, 0, job.width, job.height);
  }
  context.setTransform(job.matrix ?? {});
  drawFiltered(context, job.adjust ? gradingToCssFilter(job.adjust) : 'none', target => {
    const [main] = images;
    if (!job.pieces && main) target.drawImage(main.source, 0, 0, main.width, main.height);
    for (const piece of job.pieces ?? []) {
      const image = images[piece.source];
      if (!image) throw new Error('图片加载失败');
      drawPiece(target, image, piece);
    }
  });
  context.resetTransform();
  if (job.adjust) paintVignetteAndSoftLight(context, job.adjust);
  let top = 0;
  for (const strip of [await overlay].flat()) {
    context.drawImage(strip, 0, top);
    top += strip.height;
  }
  if ('output' in job) return canvas.transferToImageBitmap();
  const encoded = await canvas.convertToBlob({ type: job.type, quality: job.quality });
  // The canvas's memory would otherwise wait for the collector.
  canvas.width = 0;
  return encoded;
}

/** The worker's request. */
export interface ImageOutputRequest {
  /** The main picture and the extra ones. */
  sources: (Blob | ImageBitmap)[];
  /** The size of the main picture. */
  size: PixelSize;
  job: ImageOutputJob | BitmapOutputJob;
  /** Brings the overlay, which the page draws while the worker decodes. */
  overlay?: MessagePort;
}
