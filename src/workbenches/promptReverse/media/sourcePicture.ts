import { errorMessage } from '@/common/errors';
import { scaleWithin, seenByModels } from '@/models/media/scaleImage';
import { canvasSafeImageSource } from '@/storage/media/images';
import { encodeCanvas } from '@/storage/media/pixels/encodeCanvas';
import { openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import { PromptReverseError } from '../asking/reverseError';

export interface SourcePicture {
  /** The picture as a newly encoded JPEG: upright and without metadata. */
  dataUrl: string;
  /** The size of the source. */
  width: number;
  height: number;
}

/** Reads a picture and prepares it for the models. */
export async function readSourcePicture(address: string): Promise<SourcePicture> {
  const picture = await canvasSafeImageSource(address).catch(error => {
    throw new PromptReverseError(
      'MEDIA_READ_FAILED',
      `图片读取失败：${errorMessage(error)}`,
      undefined,
      error,
    );
  });
  const { source, width, height, release } = picture;
  try {
    const scale = scaleWithin({ width, height }, seenByModels);
    const context = openPixelCanvas({ width: width * scale, height: height * scale });
    const { canvas } = context;
    // Transparent parts would otherwise turn black.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(source, 0, 0, canvas.width, canvas.height);
    return { dataUrl: await encodeCanvas(canvas, 'image/jpeg', 0.9), width, height };
  } finally {
    release();
  }
}
