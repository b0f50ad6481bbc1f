import { createHash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js';
import type { FeedEntry } from '@/host/update/feed';

/** Packs a release's folder under that version's number. An installation's own configuration stays out. */
export async function packRelease(folder: string, version: string) {
  const zip = new ZipWriter(new Uint8ArrayWriter(), { useWebWorkers: false });
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile() || entry.name === 'installation.json') continue;
    const path = join(entry.parentPath, entry.name);
    const name = relative(folder, path).split(sep).join('/');
    let content = await readFile(path);
    if (name === 'app/package.json') {
      content = Buffer.from(JSON.stringify({ ...JSON.parse(String(content)), version }, null, 2));
    }
    const executable = ((await stat(path)).mode & 0o100) !== 0;
    await zip.add(name, new Uint8ArrayReader(new Uint8Array(content)), { executable });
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
