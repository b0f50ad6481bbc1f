import { openAsBlob } from 'node:fs';
import { type FileHandle, mkdir, open, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { crc32, inflateRaw } from 'node:zlib';
import { BlobReader, type Entry, ZipReader } from '@zip.js/zip.js';
import { mapWithLimit } from '@/common/async';

const largestRelease = 4 * 1024 ** 3;
const localHeaderSize = 30;
const stored = 0;

/** On every system it names a place inside the folder. */
const staysInside = (name: string) => name.split('/').every(segment => !/^[. ]*$|[\\:\0]/.test(segment));

async function readBytes(archive: FileHandle, position: number, length: number): Promise<Buffer> {
  return (await archive.read(Buffer.alloc(length), 0, length, position)).buffer;
}

/** The library would set up web streams for each of a release's thousands of files, which takes four times as long. */
async function contentOf(archive: FileHandle, entry: Entry): Promise<Buffer> {
  const header = await readBytes(archive, entry.offset, localHeaderSize);
  const nameAndExtras = header.readUInt16LE(26) + header.readUInt16LE(28);
  const packed = await readBytes(
    archive,
    entry.offset + localHeaderSize + nameAndExtras,
    entry.compressedSize,
  );
  const content =
    entry.compressionMethod === stored
      ? packed
      : await promisify(inflateRaw)(packed, {
          maxOutputLength: entry.uncompressedSize || 1,
          chunkSize: 256 * 1024,
        });
  if (content.length === entry.uncompressedSize && crc32(content) === entry.signature) return content;
  throw new Error(`damaged entry: ${entry.filename}`);
}

/** The archive names a place outside its folder. */
export class StrayEntry extends Error {
  constructor(readonly entry: string) {
    super(`entry outside the release: ${entry}`);
  }
}

/** Unpacks a release. Every entry becomes a plain file, links too, so that no later entry can be led elsewhere. */
export async function unpackRelease(path: string, folder: string): Promise<void> {
  const entries = await new ZipReader(new BlobReader(await openAsBlob(path))).getEntries();
  const files = entries.filter(entry => !entry.directory);
  const stray = files.find(({ filename }) => !staysInside(filename));
  if (stray) throw new StrayEntry(stray.filename);
  const size = files.reduce((sum, file) => sum + Math.max(file.uncompressedSize, file.compressedSize), 0);
  if (size > largestRelease) throw new Error('larger than any release');

  const archive = await open(path);
  try {
    for (const place of new Set(files.map(({ filename }) => dirname(filename)))) {
      await mkdir(join(folder, place), { recursive: true });
    }
    let failure: unknown;
    // Many at a time, since each waits for the disk. All have ended when one has failed: the folder is removed then.
    await mapWithLimit(files, 16, async file => {
      if (failure) return;
      const mode = file.executable ? 0o755 : 0o644;
      try {
        // On the disk before the folder gets its name: an empty file would look like a release after a power cut.
        await writeFile(join(folder, file.filename), await contentOf(archive, file), { mode, flush: true });
      } catch (error) {
        failure = error;
      }
    });
    if (failure) throw failure;
  } finally {
    await archive.close();
  }
}
