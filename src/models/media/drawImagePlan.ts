/** How one image becomes another. */
export interface ImageOutputJob {
  /** Of the output, in pixels. */
  width: number;
  height: number;
  /** The transform under which the image is drawn; what is left out is that of the identity. */
  matrix: { a?: number; b?: number; c?: number; d?: number; e?: number; f?: number };
  /** Filled over the whole output first: JPEG has no transparency. */
  background?: string;
  type: string;
  quality?: number;
}

/** Draws a job on a canvas of its size, in the worker and on the page alike. */
export function drawImagePlan(
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  image: CanvasImageSource,
  { width, height, matrix, background }: ImageOutputJob,
): void {
  if (background) {
    context.fillStyle = background;
    context.fillRect(0, 0, width, height);
  }
  const { a = 1, b = 0, c = 0, d = 1, e = 0, f = 0 } = matrix;
  context.setTransform(a, b, c, d, e, f);
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0);
}
