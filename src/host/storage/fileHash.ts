import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';

/** The lower-case hexadecimal SHA-256 of a file's bytes, and how many there are. */
export async function hashFile(
  path: string,
  onProgress?: (bytesDone: number) => void,
): Promise<{ hash: string; size: number }> {
  // Opening a pipe waits until somebody writes into it, and a device may never end.
  if (!(await stat(path)).isFile()) throw new Error(`Not a file: ${path}`);
  const hash = createHash('sha256');
  let size = 0;
  for await (const chunk of createReadStream(path, { highWaterMark: 1 << 20 })) {
    hash.update(chunk);
    size += chunk.length;
    onProgress?.(size);
  }
  return { hash: hash.digest('hex'), size };
}
