import { BlobReader, ZipWriter } from '@zip.js/zip.js';
import { failedAt } from '@/common/errors';
import { cleanFileName } from '@/storage/media/download/fileNames';
import type { StemItem } from './stemItems';

/** A number keeps tracks of the same name apart. */
function uniqueEntryNames(items: readonly Pick<StemItem, 'name' | 'extension'>[]): string[] {
  const taken = new Set<string>();
  return items.map(({ name, extension }) => {
    const base = cleanFileName(name);
    let entry = `${base}.${extension}`;
    for (let number = 2; taken.has(entry.toLowerCase()); number++) entry = `${base}-${number}.${extension}`;
    taken.add(entry.toLowerCase());
    return entry;
  });
}

async function write(items: readonly StemItem[], output: WritableStream<Uint8Array>): Promise<void> {
  // Some programs want to know an entry's size before they read it.
  const zip = new ZipWriter(output, { level: 0, dataDescriptor: false });
  const names = uniqueEntryNames(items);
  try {
    for (const [index, item] of items.entries()) {
      const file = await item.read().catch(error => {
        throw failedAt(`读取「${item.name}」失败`, error);
      });
      await zip.add(names[index] ?? item.name, new BlobReader(file));
    }
    await zip.close();
  } catch (error) {
    await output.abort(error).catch(() => undefined);
  }
}

/** The tracks as one archive that is made while it is read: twelve of them would fill the memory. */
export function zipStems(items: readonly StemItem[]): ReadableStream<Uint8Array<ArrayBuffer>> {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array<ArrayBuffer>>();
  void write(items, writable);
  return readable;
}
