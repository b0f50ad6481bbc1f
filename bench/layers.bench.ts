/** Draws twelve 4K layers into one PNG, as a layers node's picture is made, against sharp with the same files. */

import { createServer as createFileServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { chromium } from 'playwright';
import sharp from 'sharp';
import { createServer } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import { compareTimes } from './measure';

const size = { width: 3840, height: 2160 };
const count = 12;

/** Grain with a round hole in it: what flat colours would cost tells nothing. */
async function makeLayer(place: number): Promise<Buffer> {
  const noise = { type: 'gaussian' as const, mean: 60 + place * 12, sigma: 10 };
  const hole = `<svg width="${size.width}" height="${size.height}"><circle cx="${300 + place * 280}" cy="1080" r="700"/></svg>`;
  const grain = await sharp({ create: { ...size, channels: 3, background: '#000', noise } })
    .png()
    .toBuffer();
  return sharp(grain)
    .ensureAlpha()
    .composite([{ input: Buffer.from(hole), blend: place === 0 ? 'over' : 'dest-in' }])
    .png()
    .toBuffer();
}

const files: Buffer[] = [];
for (let place = 0; place < count; place++) files.push(await makeLayer(place));

const fileServer = createFileServer((request, response) => {
  response.writeHead(200, { 'content-type': 'image/png', 'access-control-allow-origin': '*' });
  response.end(files[Number.parseInt(request.url?.slice(1) ?? '', 10)]);
});
await new Promise<void>(resolve => void fileServer.listen(0, '127.0.0.1', resolve));
const { port } = fileServer.address() as AddressInfo;
const addresses = files.map((_, place) => `http://127.0.0.1:${port}/${place}.png`);

const server = await createServer({
  root: join(import.meta.dirname, '..'),
  server: { port: 0, host: '127.0.0.1' },
  logLevel: 'error',
});
await server.listen();
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  await page.goto(`${server.resolvedUrls?.local[0]}package.json`);
  const run = (call: string) => page.evaluate(`import('/bench/layers.page.ts').then(page => page.${call})`);
  await run(`keepFiles(${JSON.stringify(addresses)})`);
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
      const [bottom, ...others] = files;
      await sharp(bottom)
        .composite(others.map(input => ({ input })))
        .png()
        .toBuffer();
      return performance.now() - start;
    },
  });
} finally {
  await browser.close();
  await server.close();
  fileServer.close();
}
