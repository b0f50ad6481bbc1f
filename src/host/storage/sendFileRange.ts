import { open } from 'node:fs/promises';
import type { Writable } from 'node:stream';

/**
 * Small first pieces bring a video's first picture quickly and cost little when it is paused. A consumer that goes on
 * asking gets larger ones, since the way between the threads costs more than the reading.
 */
const firstChunk = 256 * 1024;
const largestChunk = 1024 * 1024;

/** False when the consumer has gone. An answer whose socket is lost may never call back, but it closes. */
function write(target: Writable, bytes: Buffer): Promise<boolean> {
  return new Promise(resolve => {
    const onClose = () => resolve(false);
    target.once('close', onClose);
    target.write(bytes, error => {
      target.off('close', onClose);
      resolve(!error);
    });
  });
}

/**
 * Writes the bytes from `start` to `end`, inclusive, and ends the target. One piece is read while the one before is
 * written, into two buffers that take turns: fresh memory for each piece costs more than the copying. So the target
 * must be done with a piece when it calls back. Fails when the file turns out shorter than promised.
 */
export async function sendFileRange(
  path: string,
  start: number,
  end: number,
  target: Writable,
): Promise<void> {
  const file = await open(path);
  let [free, inUse] = [Buffer.alloc(0), Buffer.alloc(0)];
  let written = Promise.resolve(true);
  try {
    for (let position = start, size = firstChunk; position <= end; size = Math.min(size * 2, largestChunk)) {
      const wanted = Math.min(size, end - position + 1);
      if (free.length < wanted) free = Buffer.allocUnsafeSlow(wanted);
      const { bytesRead } = await file.read(free, 0, wanted, position);
      if (bytesRead === 0) {
        throw new Error(`asset 文件读取中途变短：${path} 读到第 ${position} 字节，应读到第 ${end} 字节`);
      }
      if (!(await written)) return;
      written = write(target, free.subarray(0, bytesRead));
      position += bytesRead;
      [free, inUse] = [inUse, free];
    }
    if (await written) target.end();
  } finally {
    await file.close();
  }
}
