import { open } from 'node:fs/promises';
import { withFileExtension } from '@/common/fileName';
import { imageTypeOf } from '@/common/imageType';

async function readStart(path: string): Promise<Uint8Array> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(new Uint8Array(16));
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

/**
 * A name for the bytes, or the file, of a picture. Models answer in a format of their own choice, and whoever opens a
 * file goes by its name. Any other file keeps the name that it was given.
 */
export async function pictureName(name: string, picture: Uint8Array | string): Promise<string> {
  const start = typeof picture === 'string' ? await readStart(picture) : picture;
  return withFileExtension(name, imageTypeOf(start)?.extension);
}
