/** Draws twelve 4K layers into one PNG, as a layers node's picture is made, against sharp with the same files. */

import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import sharp from 'sharp';
import { build } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import { compareTimes } from './measure';

const size = { width: 3840, height: 2160 };
const count = 12;

/** Grain with a round hole in it: what flat colours would cost tells nothing. */
async function makeLayer(place: number): Promise<Buffer> {
  // The mean rises from 60 for the bottom layer to 192 for the twelfth, so the layers differ in
  // brightness.
  const noise = { type: 'gaussian' as const, mean: 60 + place * 12, sigma: 10 };
  // The circle moves right by 280 with each layer, from 300 to 3380, so neighbours overlap only in
  // part.
  const hole = `<svg width="${size.width}" height="${size.height}"><circle cx="${300 + place * 280}" cy="1080" r="700"/></svg>`;
  const grain = await sharp({ create: { ...size, channels: 3, background: '#000', noise } })
    .png()
    .toBuffer();
  // `dest-in` keeps the grain only where the circle is and makes the rest transparent, so the
  // layers beneath show through. The bottom layer has the black circle painted over it and stays
  // opaque.
  return sharp(grain)
    .ensureAlpha()
    .composite([{ input: Buffer.from(hole), blend: place === 0 ? 'over' : 'dest-in' }])
    .png()
    .toBuffer();
}

const files: Buffer[] = [];
// A layer's index is its place in the stack and also the number in its address.
for (let place = 0; place < count; place++) files.push(await makeLayer(place));

/** As the studio delivers it: the development server would send the worker's modules one by one, each time. */
const built = await mkdtemp(join(tmpdir(), 'tavrel-layers-'));
// Nothing in the build imports the entry's exports, so without `strict` they could be dropped, and
// `page.js` would offer nothing to call. Its fixed name is what `run` imports.
await build({
  root: join(import.meta.dirname, '..'),
  logLevel: 'error',
  build: {
    outDir: built,
    emptyOutDir: true,
    rollupOptions: {
      input: join(import.meta.dirname, 'layers.page.ts'),
      preserveEntrySignatures: 'strict',
      output: { entryFileNames: 'page.js' },
    },
  },
});

const server = createServer(async (request, response) => {
  const { url = '/' } = request;
  // `/3.png` gives 3 and so the fourth layer. `/` and `/page.js` give NaN, which finds no layer,
  // and get an empty page and the built script.
  const layer = files[Number.parseInt(url.slice(1), 10)];
  const isScript = url.endsWith('.js');
  response.writeHead(200, {
    'content-type': layer ? 'image/png' : isScript ? 'text/javascript' : 'text/html',
  });
  response.end(layer ?? (isScript ? await readFile(join(built, url)) : ''));
});
await new Promise<void>(resolve => void server.listen(0, '127.0.0.1', resolve));
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  // Importing the same address again yields the same module, so what `keepFiles` stored is still
  // there when `flatten` runs.
  const run = (call: string) => page.evaluate(`import('/page.js').then(page => page.${call})`);
  await run(`keepFiles(${JSON.stringify(files.map((_, place) => `/${place}.png`))})`);
  await compareTimes({
    name: `layers: ${count} layers of ${size.width} × ${size.height} into one PNG`,
    reference: 'sharp with the same files',
    limit: 1.5,
    rounds: 3,
    async ours() {
      const start = performance.now();
      await run(`flatten(${size.width}, ${size.height})`);
      return performance.now() - start;
    },
    async theirs() {
      const start = performance.now();
      // sharp lays the others over the bottom one in the order of the list, so the stack is the
      // same as the page's.
      const [bottom, ...others] = files;
      await sharp(bottom)
        .composite(others.map(input => ({ input })))
        .png()
        .toBuffer();
      return performance.now() - start;
    },
  });
} finally {
  // The browser goes first, since connections it still holds would delay the server's closing.
  await browser.close();
  server.close();
  await rm(built, { recursive: true });
}
