import { createWriteStream, openAsBlob } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Writable } from 'node:stream';
import { BlobReader, ZipReader } from '@zip.js/zip.js';

const largestRelease = 4 * 1024 ** 3;

/** On every system it names a place inside the folder. */
const staysInside = (name: string) => name.split('/').every(segment => !/^[. ]*$|[\\:\0]/.test(segment));

/** Unpacks a release. Every entry becomes a plain file, links too, so that no later entry can be led elsewhere. */
export async function unpackRelease(archive: string, folder: string): Promise<void> {
  const zip = new ZipReader(new BlobReader(await openAsBlob(archive)), {
    useWebWorkers: false,
    checkSignature: true,
  });
  const files = (await zip.getEntries()).filter(entry => !entry.directory);
  const stray = files.find(({ filename }) => !staysInside(filename));
  if (stray) throw new Error(`entry outside the release: ${stray.filename}`);
  if (files.reduce((sum, file) => sum + file.uncompressedSize, 0) > largestRelease) {
    throw new Error('larger than any release');
  }
  for (const file of files) {
    const path = join(folder, file.filename);
    await mkdir(dirname(path), { recursive: true });
    const output = createWriteStream(path, { mode: file.executable ? 0o755 : 0o644 });
    await file.getData(Writable.toWeb(output));
  }
}
