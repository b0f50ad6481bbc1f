import { appendFile, mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { replaceFile } from './replaceFile';

/**
 * Puts a file together from pieces that a page sends one after the other. They gather beside the target, which is
 * replaced with the last piece, once `check` has passed the whole file. A failure leaves nothing behind.
 */
export async function writeFilePiece(
  target: string,
  bytes: Uint8Array,
  { offset, end }: FilePiece,
  check: (path: string) => Promise<void> = async () => {},
): Promise<void> {
  const gathered = join(dirname(target), `.${basename(target)}.part`);
  if (end === 'discard') return rm(gathered, { force: true });
  try {
    if (offset === 0) {
      await mkdir(dirname(target), { recursive: true });
      await writeFile(gathered, bytes);
    } else {
      if ((await stat(gathered)).size !== offset) throw new Error('a piece of the file is missing');
      await appendFile(gathered, bytes);
    }
  } catch (error) {
    await rm(gathered, { force: true });
    throw error;
  }
  if (end === 'complete') await replaceFile(target, check, gathered);
}
