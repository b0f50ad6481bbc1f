import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { createLimiter, createSingleFlight } from '@/common/async';
import { createLog } from '@/common/log';
import { isFile } from './paths';
import { writeWholeFile } from './replaceFile';

const log = createLog('storage');

/** The longest side in pixels. */
const bitmapSide = 2048;
export const largestVector = 20 * 1024 * 1024;

/** Reads a vector picture and writes a bitmap. It gets the bytes only, so no file of the user's can be drawn into it. */
const drawing = `
const sharp = require(process.argv[1]);
const side = ${bitmapSide};
(async () => {
  const pieces = [];
  for await (const piece of process.stdin) pieces.push(piece);
  const bytes = Buffer.concat(pieces);
  const { width, height } = await sharp(bytes).metadata();
  const density = Math.min(100000, Math.max(1, 72 * side / Math.max(width, height)));
  const picture = sharp(bytes, { density }).resize(side, side, { fit: 'inside' });
  process.stdout.write(await picture.png().toBuffer());
})().catch(error => {
  console.error(error.message);
  process.exitCode = 1;
});
`;

class DrawingTimeout extends Error {}

/** How often a drawing may take too long: a busy machine may need another try. */
const mostFailures = 3;

/** A process of its own: no limit inside the library stops a picture that was made to be drawn for hours. */
function draw(vector: Uint8Array, timeoutMs: number): Promise<Buffer> {
  const sharpPath = createRequire(import.meta.url).resolve('sharp');
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, ['-e', drawing, sharpPath], {
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      windowsHide: true,
    });
    child.on('error', reject);
    // With too many files open there is no child to hear.
    if (!child.stdout) return;
    const picture: Buffer[] = [];
    let complaint = '';
    child.stdout.on('data', piece => picture.push(piece));
    child.stderr.on('data', text => {
      complaint = (complaint + text).slice(-1000);
    });
    // The process may end before it has read everything.
    child.stdin.on('error', () => {});
    child.on('close', (code, signal) => {
      if (code === 0) resolve(Buffer.concat(picture));
      else reject(signal ? new DrawingTimeout('绘制超时') : new Error(complaint.trim()));
    });
    child.stdin.end(vector);
  });
}

const hashOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

/**
 * Vector pictures as bitmaps. A few lines of one can keep a browser busy for good, and whoever sends a project can put
 * them into it: so the pages never draw them. Each is drawn once, and one that can't be drawn in time is no picture.
 */
export function createVectorPictures(folder: string, timeoutMs = 10_000) {
  /** The hashes of files that haven't changed. */
  const known = new Map<string, string>();
  const drawings = createSingleFlight<string, string | undefined>();
  const limit = createLimiter(1);
  /** By their hashes: a page asks again and again. */
  const failures = new Map<string, number>();

  /** Copies of one picture share a drawing. */
  const bitmapOf = (hash: string, read: () => Promise<Uint8Array>) =>
    drawings.run(hash, () => drawOnce(hash, read));

  async function drawOnce(hash: string, read: () => Promise<Uint8Array>): Promise<string | undefined> {
    const failed = failures.get(hash) ?? 0;
    if (failed >= mostFailures) return undefined;
    const bitmap = join(folder, `${hash}.png`);
    if (await isFile(bitmap)) return bitmap;
    try {
      const vector = await read();
      const drawn = await limit(() => draw(vector, timeoutMs)).catch(error => {
        failures.set(hash, error instanceof DrawingTimeout ? failed + 1 : mostFailures);
        throw error;
      });
      await writeWholeFile(bitmap, drawn);
      return bitmap;
    } catch (error) {
      log.warn('矢量图无法绘制:', error);
      return undefined;
    }
  }

  return {
    /** The file of the bitmap, for a picture that is no file. */
    findForBytes: (vector: Uint8Array) => bitmapOf(hashOf(vector), async () => vector),

    /** The file of the bitmap; nothing when there can be none. */
    async find(path: string): Promise<string | undefined> {
      const { size, mtimeMs } = await stat(path);
      if (size > largestVector) return undefined;
      const key = `${path}\n${size}\n${mtimeMs}`;
      const hash = known.get(key) ?? hashOf(await readFile(path));
      known.set(key, hash);
      return bitmapOf(hash, () => readFile(path));
    },
  };
}

export type VectorPictures = ReturnType<typeof createVectorPictures>;
