import { createWriteStream } from 'node:fs';
import { Writable } from 'node:stream';
import { TextReader, Uint8ArrayReader, ZipWriter } from '@zip.js/zip.js';
import { replaceFile } from '../../storage/replaceFile';

export interface ZipEntry {
  zipPath: string;
  content: string | Uint8Array;
}

/**
 * Writes an archive entry by entry, so that only one is in memory. The file appears when all are in it; what fails
 * before leaves nothing behind.
 */
export function writeZip(path: string, entries: AsyncIterable<ZipEntry>): Promise<void> {
  return replaceFile(path, async part => {
    const file = createWriteStream(part);
    const closed = new Promise<void>(resolve => file.once('close', () => resolve()));
    const output = Writable.toWeb(file) as WritableStream<Uint8Array>;
    // Some programs want to know an entry's size before they read it.
    const zip = new ZipWriter(output, { useWebWorkers: false, dataDescriptor: false });
    try {
      for await (const { zipPath, content } of entries) {
        // Pictures and sounds are packed already.
        if (typeof content === 'string') await zip.add(zipPath, new TextReader(content));
        else await zip.add(zipPath, new Uint8ArrayReader(content), { level: 0 });
      }
      await zip.close();
    } finally {
      file.destroy();
      await closed;
    }
  });
}
