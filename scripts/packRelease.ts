/*
 * Packs a folder into a zip in memory and describes it in a feed entry. Each file is read,
 * compressed by zlib and handed to the zip writer as finished data; size and hash are then taken
 * from the closed archive, so they match the bytes the caller writes.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { promisify } from 'node:util';
import { crc32, deflateRaw } from 'node:zlib';
import { Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js';
import type { FeedEntry } from '@/host/update/feed';

const deflated = 8;

/** Packs a release's folder under that version's number. An installation's own configuration stays out. */
export async function packRelease(folder: string, version: string) {
  const zip = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false });
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    // A symbolic link doesn't count as a file here, so linked programs must already have been
    // copied as real ones.
    if (!entry.isFile() || entry.name === 'installation.json') continue;
    const path = join(entry.parentPath, entry.name);
    const name = relative(folder, path).split(sep).join('/');
    let content = readFileSync(path);
    if (name === 'app/package.json') {
      content = Buffer.from(JSON.stringify({ ...JSON.parse(String(content)), version }, null, 2));
    }
    // Packed by Node's own zlib: through the library's streams it takes twice as long.
    const packed = await promisify(deflateRaw)(content, { chunkSize: 256 * 1024 });
    // With `passThrough` the writer stores the bytes as they come, so size and checksum must be
    // given, both of the content before compression.
    await zip.add(name, new Uint8ArrayReader(new Uint8Array(packed)), {
      passThrough: true,
      compressionMethod: deflated,
      uncompressedSize: content.length,
      signature: crc32(content),
      executable: (statSync(path).mode & 0o100) !== 0,
    });
  }
  const archive = await zip.close();
  const entry: FeedEntry = {
    version,
    file: `Tavrel-${version}.zip`,
    size: archive.length,
    sha256: createHash('sha256').update(archive).digest('hex'),
  };
  return { archive, entry };
}
