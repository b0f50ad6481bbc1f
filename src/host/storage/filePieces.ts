import { appendFile, mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { replaceFile } from './replaceFile';

/** Adds a piece to the file in which they gather, and answers whether that is whole now. A failure removes it. */
export async function gatherPiece(
  gathered: string,
  bytes: Uint8Array,
  { offset, end }: FilePiece,
): Promise<boolean> {
  try {
    if (end === 'discard') {
      await rm(gathered, { force: true });
    } else if (offset === 0) {
      await mkdir(dirname(gathered), { recursive: true });
      await writeFile(gathered, bytes);
    } else {
      if ((await stat(gathered)).size !== offset) throw new Error('a piece of the file is missing');
      await appendFile(gathered, bytes);
    }
  } catch (error) {
    await rm(gathered, { force: true });
    throw error;
  }
  return end === 'complete';
}

/**
 * Puts a file together from pieces that a page sends one after the other. They gather beside the target, which is
 * replaced with the last piece, once `check` has passed the whole file. A failure leaves nothing behind.
 */
export async function writeFilePiece(
  target: string,
  bytes: Uint8Array,
  piece: FilePiece,
  check: (path: string) => Promise<void> = async () => {},
): Promise<void> {
  const gathered = join(dirname(target), `.${basename(target)}.part`);
  if (await gatherPiece(gathered, bytes, piece)) await replaceFile(target, check, gathered);
}
