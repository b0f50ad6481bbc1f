import { blobToDataUrl } from '@/common/blobToDataUrl';

function toBlob(canvas: HTMLCanvasElement | OffscreenCanvas, type: string, quality?: number) {
  if (canvas instanceof OffscreenCanvas) return canvas.convertToBlob({ type, quality });
  return new Promise<Blob | null>(resolve => canvas.toBlob(resolve, type, quality));
}

/** A canvas as a data URL. Unlike the canvas's own, it lets the page answer meanwhile. */
export async function encodeCanvas(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  type = 'image/png',
  quality?: number,
): Promise<string> {
  const blob = await toBlob(canvas, type, quality);
  if (!blob) throw new Error('图片编码失败');
  return blobToDataUrl(blob);
}
