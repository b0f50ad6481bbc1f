import { readBarePicture } from '@/common/metadata/pictures';
import { startsAs } from '@/common/startsAs';

/** The picture formats that every model service reads, known by the beginning of the files. */
const takenTypes: readonly [start: string, mimeType: string][] = [
  ['\x89PNG', 'image/png'],
  ['\xff\xd8\xff', 'image/jpeg'],
  ['RIFF????WEBP', 'image/webp'],
];

function isTransparent(context: OffscreenCanvasRenderingContext2D): boolean {
  const { width, height } = context.canvas;
  // In strips: all pixels of a large picture at once would be hundreds of megabytes.
  for (let top = 0; top < height; top += 256) {
    const { data } = context.getImageData(0, top, width, Math.min(256, height - top));
    for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return true;
  }
  return false;
}

/** Draws a picture anew, as the canvas shows it. */
async function redraw(file: Blob): Promise<Blob> {
  const bitmap = await createImageBitmap(file);
  try {
    const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
    context.drawImage(bitmap, 0, 0);
    const type = file.type !== 'image/jpeg' && isTransparent(context) ? 'image/png' : 'image/jpeg';
    return await canvas.convertToBlob({ type, quality: 0.95 });
  } finally {
    bitmap.close();
  }
}

/**
 * A picture as model services take it: upright pixels, since not every service turns them; a format that all of them
 * read; and nothing that tells where, when or with whose device it was taken. Keeps the file's own bytes where it can.
 */
export async function toModelPicture(file: Blob): Promise<Blob> {
  const { bytes, isTurned } = readBarePicture(new Uint8Array(await file.arrayBuffer()));
  const type = takenTypes.find(([start]) => startsAs(bytes, start))?.[1];
  const bare = new Blob([bytes], { type: type ?? file.type });
  if (type && !isTurned) return bare;
  // The service may be able to decode a picture that this page can't.
  return redraw(bare).catch(() => bare);
}
