type Drawable = ImageBitmap | HTMLImageElement | HTMLVideoElement;

/** The factor that fits a picture into a square of `maxSize`; small pictures are never enlarged. */
export function scaleToFit(width: number, height: number, maxSize: number): number {
  return Math.min(maxSize / width, maxSize / height, 1);
}

/** The picture as a JPEG; nothing where the page gets no canvas. */
export function drawJpeg(
  source: Drawable,
  width: number,
  height: number,
  quality: number,
): string | undefined {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const context = canvas.getContext('2d');
  if (!context) return undefined;
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = 'high';
  // Transparent places would otherwise turn black.
  context.fillStyle = '#fff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(source, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', quality);
}

export const noCanvas = () => new Error('无法获取 canvas context');
