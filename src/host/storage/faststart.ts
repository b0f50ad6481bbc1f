import { open } from 'node:fs/promises';
import { extname } from 'node:path';
import { faststartPath } from '@/common/mediaFolders';
import { createFfmpeg, fastStart, localInput, rewrittenAs } from '../media/ffmpeg';
import { replaceFile } from './replaceFile';

const mostBoxes = 1024;

/** The types of the top-level boxes of an MP4 or MOV file, in file order. */
export async function listMp4Boxes(path: string): Promise<string[]> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const header = Buffer.alloc(16);
    const types: string[] = [];
    for (let offset = 0; types.length < mostBoxes && offset + 8 <= size; ) {
      const { bytesRead } = await file.read(header, 0, 16, offset);
      if (bytesRead < 8) break;
      types.push(header.toString('latin1', 4, 8));
      const shortSize = header.readUInt32BE(0);
      const boxSize = shortSize === 1 ? Number(header.readBigUInt64BE(8)) : shortSize;
      // The last box may leave its size open.
      if (boxSize <= 0) break;
      offset += boxSize;
    }
    return types;
  } finally {
    await file.close();
  }
}

/** A file without an index or without media has nothing to move. */
async function isFastStartMp4(path: string): Promise<boolean> {
  const boxes = await listMp4Boxes(path);
  return boxes.indexOf('moov') < boxes.indexOf('mdat') || !boxes.includes('mdat');
}

/**
 * Moves the index of an MP4, MOV or M4V file to its front, so that it plays while it still loads. True when the file
 * was rewritten; after any failure it is as it was.
 */
export async function remuxFaststart(path: string, getFfmpegPath: () => string): Promise<boolean> {
  const extension = extname(path).toLowerCase();
  if (!['.mp4', '.mov', '.m4v'].includes(extension)) return false;
  try {
    if (await isFastStartMp4(path)) return false;
    // Every track is kept, or the file stays as it was: ffmpeg's own choice would drop all but one of a kind.
    const copy = [...localInput(path), '-map', '0', '-c', 'copy', ...fastStart];
    const format = extension === '.mov' ? 'mov' : 'mp4';
    const { run } = createFfmpeg(getFfmpegPath);
    await replaceFile(path, to => run([...copy, ...rewrittenAs(format, to)]), faststartPath(path));
    return true;
  } catch {
    return false;
  }
}
