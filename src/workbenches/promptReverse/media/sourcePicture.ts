import { errorMessage } from '@/common/errors';
import { scaleWithin, seenByModels } from '@/models/media/scaleImage';
import { canvasSafeImageSource } from '@/storage/media/images';
import { encodeCanvas } from '@/storage/media/pixels/encodeCanvas';
import { openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import { PromptReverseError } from '../asking/reverseError';

export interface SourcePicture {
  /** A JPEG that was encoded anew: upright, with nothing but its pixels. */
  dataUrl: string;
  /** Of the source. */
  width: number;
  height: number;
}

/** The picture at an address, as the models may see it. */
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
    // What is transparent would otherwise turn black.
    context.fillStyle = '#fff';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(source, 0, 0, canvas.width, canvas.height);
    return { dataUrl: await encodeCanvas(canvas, 'image/jpeg', 0.9), width, height };
  } finally {
    release();
  }
}
