/** How one picture is made of others, as data: the same job draws the same pixels in a worker and on the page. */

export interface PixelRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface ImagePiece {
  /** 0 is the main picture, n the n-th extra one. */
  source: number;
  /** The whole picture when absent. It covers `dest`, cropped around its centre. */
  rect?: PixelRect;
  dest: PixelRect;
}

export interface ImageOutputJob {
  width: number;
  height: number;
  /** Applies while the pieces are drawn; what is left out is the identity's. */
  matrix?: Partial<Record<'a' | 'b' | 'c' | 'd' | 'e' | 'f', number>>;
  /** Without one the ground is transparent, which a JPEG saves as black. */
  background?: string;
  /** Without pieces the main picture is drawn once, at the origin. */
  pieces?: ImagePiece[];
  type: string;
  quality?: number;
}

export interface ImagePlanInfo {
  width: number;
  height: number;
  type: string;
}

export interface PlanImage {
  source: CanvasImageSource;
  width: number;
  height: number;
}

/** Larger canvases fail on some graphics cards. */
const defaultMaxEdge = 8192;

/** Whole pixels within `maxEdge`, never enlarged. A `scale` of 1 means unchanged. */
export function fitOutputSize(width: number, height: number, maxEdge = defaultMaxEdge) {
  const scale = Math.min(1, maxEdge / Math.max(width, height));
  const fit = (side: number) => Math.max(1, Math.round(side * scale));
  return { width: fit(width), height: fit(height), scale };
}

function drawPiece(context: OffscreenCanvasRenderingContext2D, image: PlanImage, piece: ImagePiece) {
  const { dest, rect = { x: 0, y: 0, w: image.width, h: image.height } } = piece;
  const cover = Math.max(dest.w / rect.w, dest.h / rect.h);
  const [w, h] = [dest.w / cover, dest.h / cover];
  const [x, y] = [rect.x + (rect.w - w) / 2, rect.y + (rect.h - h) / 2];
  context.drawImage(image.source, x, y, w, h, dest.x, dest.y, dest.w, dest.h);
}

/** Draws and encodes a job. `images` are the main picture and the extra ones; the overlay comes last, untransformed. */
export function drawImagePlan(
  job: ImageOutputJob,
  images: PlanImage[],
  overlay?: ImageBitmap,
): Promise<Blob> {
  const canvas = new OffscreenCanvas(job.width, job.height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
  if (job.background) {
    context.fillStyle = job.background;
    context.fillRect(0, 0, job.width, job.height);
  }
  context.imageSmoothingQuality = 'high';
  context.setTransform(job.matrix ?? {});
  const [main] = images;
  if (!job.pieces && main) context.drawImage(main.source, 0, 0);
  for (const piece of job.pieces ?? []) {
    const image = images[piece.source];
    if (!image) throw new Error('图片加载失败');
    drawPiece(context, image, piece);
  }
  context.resetTransform();
  if (overlay) context.drawImage(overlay, 0, 0);
  return canvas.convertToBlob({ type: job.type, quality: job.quality });
}

export interface ImageOutputRequest {
  blobs: Blob[];
  job: ImageOutputJob;
  overlay?: ImageBitmap;
}
