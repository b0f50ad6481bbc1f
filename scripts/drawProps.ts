/**
 * Makes the props that ship with the director desk, and their small pictures: `npx tsx scripts/drawProps.ts`,
 * after a change of scripts/directorDesk/props.ts or of src/workbenches/directorDesk/figures/propCatalog.ts,
 * which names them.
 */
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { buildPropCatalog } from '../src/workbenches/directorDesk/figures/propCatalog';
import { drawThumbnail } from './directorDesk/drawThumbnail';
import { props } from './directorDesk/props';
import { writeFbx } from './directorDesk/writeFbx';

const pages = join(import.meta.dirname, '../public');
let size = 0;

async function write(url: string, bytes: string | Buffer): Promise<void> {
  const file = join(pages, decodeURI(url));
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, bytes);
  size += bytes.length;
}

await rm(join(pages, 'libraryAssets'), { recursive: true, force: true });
for (const { fileName, url, thumbUrl } of buildPropCatalog()) {
  const id = fileName.replace(/_low\.fbx$/, '');
  const parts = props[id];
  if (!parts) throw new Error(`Nobody has drawn ${id}`);
  await write(url, writeFbx(id, parts));
  if (thumbUrl) await write(thumbUrl, await drawThumbnail(parts));
}
console.log(`${Math.round(size / 1000)} kB`);
