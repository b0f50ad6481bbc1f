import { decodeImageBlob } from '@/storage/media/images';
import { encodeCanvas } from '@/storage/media/pixels/encodeCanvas';

const largestFile = 8 * 1024 * 1024;

/** Makes an assistant's icon from the middle of a picture. Fails with a text for the user. */
export async function imageToIconDataUrl(file: File, size = 128): Promise<string> {
  if (!file.type.startsWith('image/')) throw new Error('请选择图片文件');
  if (file.size > largestFile) throw new Error('图片过大，请选择 8MB 以内的图片');
  const { source, width, height, release } = await decodeImageBlob(file);
  try {
    const canvas = new OffscreenCanvas(size, size);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('无法创建画布上下文');
    const side = Math.min(width, height);
    context.drawImage(source, (width - side) / 2, (height - side) / 2, side, side, 0, 0, size, size);
    const icon = await encodeCanvas(canvas, 'image/webp', 0.9);
    return icon.startsWith('data:image/webp') ? icon : await encodeCanvas(canvas, 'image/png');
  } finally {
    release();
  }
}
