import { type FileHandle, open } from 'node:fs/promises';
import { Readable } from 'node:stream';

/**
 * Small first pieces bring a video's first picture quickly and cost little when it is paused. A consumer that goes on
 * asking gets larger ones, since the way between the threads costs more than the reading.
 */
const firstChunk = 256 * 1024;
const largestChunk = 2 * 1024 * 1024;

/**
 * The bytes from `start` to `end`, inclusive. Reads only when its consumer asks, so that a paused video
 * holds one piece in memory. Fails when the file turns out shorter than promised.
 */
export function createFileRangeStream(path: string, start: number, end: number): Readable {
  let file: FileHandle | undefined;
  let position = start;
  let chunkSize = firstChunk;

  async function readNext(): Promise<Buffer | null> {
    const wanted = Math.min(chunkSize, end - position + 1);
    if (wanted <= 0) return null;
    file ??= await open(path);
    const { bytesRead, buffer } = await file.read(Buffer.allocUnsafeSlow(wanted), 0, wanted, position);
    if (bytesRead === 0) {
      throw new Error(`asset 文件读取中途变短：${path} 读到第 ${position} 字节，应读到第 ${end} 字节`);
    }
    position += bytesRead;
    chunkSize = Math.min(chunkSize * 2, largestChunk);
    return buffer.subarray(0, bytesRead);
  }

  let reading: Promise<unknown> = Promise.resolve();
  return new Readable({
    highWaterMark: 0,
    read() {
      reading = readNext().then(
        chunk => this.push(chunk),
        error => this.destroy(error),
      );
    },
    destroy(error, done) {
      // A read or an opening that is under way ends first: closing under its feet would leak the file.
      void reading.then(() => file?.close()).then(() => done(error), done);
    },
  });
}
