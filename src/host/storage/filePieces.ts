import { appendFile, mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { isRecordId } from '@/common/recordId';
import type { Caller } from '../channels';
import { replaceFile } from './replaceFile';

/** The files that pages are sending, with the way to stop listening for the end of the page. */
const arriving = new Map<string, () => void>();

/**
 * Adds a piece to the file in which they gather, and answers whether that is whole now. A failure removes it, and so
 * does the end of the page that sends it.
 */
export async function gatherPiece(
  caller: Caller,
  gathered: string,
  bytes: Uint8Array,
  { offset, end }: FilePiece,
): Promise<boolean> {
  const remove = () => rm(gathered, { force: true });
  const forget = () => {
    arriving.get(gathered)?.();
    arriving.delete(gathered);
  };
  try {
    if (end === 'discard') {
      await remove();
    } else if (offset === 0) {
      await mkdir(dirname(gathered), { recursive: true });
      forget();
      const onGone = () => {
        arriving.delete(gathered);
        void remove().catch(() => {});
      };
      arriving.set(gathered, () => {});
      const stop = caller.onGone(onGone);
      if (arriving.has(gathered)) arriving.set(gathered, stop);
      await writeFile(gathered, bytes);
    } else {
      if ((await stat(gathered)).size !== offset) throw new Error('a piece of the file is missing');
      await appendFile(gathered, bytes);
    }
    // The page may have gone while this was written.
    if (!end && !arriving.has(gathered)) throw new Error('the page has gone');
  } catch (error) {
    forget();
    await remove();
    throw error;
  }
  if (end) forget();
  return end === 'complete';
}

/**
 * Puts a file together from pieces that a page sends one after the other. They gather beside the target, which is
 * replaced with the last piece, once `check` has passed the whole file. A failure leaves nothing behind.
 */
export async function writeFilePiece(
  caller: Caller,
  target: string,
  bytes: Uint8Array,
  piece: FilePiece,
  check: (path: string) => Promise<void> = async () => {},
): Promise<void> {
  const { transferId = 'piece' } = piece;
  if (!isRecordId(transferId)) throw new Error(`Invalid transfer: ${transferId}`);
  const gathered = join(dirname(target), `.${basename(target).slice(0, 60)}.${transferId}.part`);
  if (await gatherPiece(caller, gathered, bytes, piece)) await replaceFile(target, check, gathered);
}
