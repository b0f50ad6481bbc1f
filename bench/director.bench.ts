/** Orbiting 200 figures in the director desk, against bare three.js; and what ten openings leave in memory. */

import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { build, preview } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import { compareTimes, printVerdict } from './measure';
import { memoryOf } from './memory';

const built = await mkdtemp(join(tmpdir(), 'tavrel-director-'));
await build({
  root: join(import.meta.dirname, '..'),
  logLevel: 'error',
  build: {
    outDir: built,
    emptyOutDir: true,
    rollupOptions: { input: join(import.meta.dirname, 'director.page.html') },
  },
});
/**
 * Port 0 takes a free port, so the address is read from resolvedUrls afterwards.
 */
const server = await preview({
  build: { outDir: built },
  preview: { port: 0, host: '127.0.0.1' },
  logLevel: 'error',
});
/**
 * The flag lets Chromium draw WebGL in software where there is no graphics card.
 */
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--enable-unsafe-swiftshader'],
});
try {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(`${server.resolvedUrls?.local[0]}bench/director.page.html`);
  // The calls go as text, because bench exists in the page and not here; evaluate waits for the
  // promise they return.
  const run = <Answer>(call: string) => page.evaluate<Answer>(`bench.${call}()`);

  // The desk must be open before the comparison, as orbitBare takes its camera, size and batches
  // from it.
  await run('openDesk');
  await compareTimes({
    name: 'director: a frame of orbiting 200 figures in 20 poses',
    reference: 'bare three.js with the same triangles',
    limit: 1.5,
    rounds: 5,
    ours: () => run('orbitDesk'),
    theirs: () => run('orbitBare'),
  });

  // A fresh page drops the bare scene and its renderer, which would otherwise count in the
  // readings.
  await page.reload();
  const session = await page.context().newCDPSession(page);
  const memory = await memoryOf(browser);
  const readings: number[] = [];
  for (let opening = 1; opening <= 10; opening++) {
    await run('openDesk');
    await run('orbitDesk');
    await run('closeDesk');
    // What is no longer used goes in two rounds: the second finds what the first has let go.
    for (let round = 0; round < 2; round++) await session.send('HeapProfiler.collectGarbage');
    readings.push(await memory());
  }
  // The reading after the second opening is the base, so what the first one loads for good does
  // not count as growth.
  const [, second = 0] = readings;
  const last = readings.at(-1) ?? 0;
  const shown = [last, second].map(bytes => `${Math.round(bytes / 2 ** 20)} MB`).join(', ');
  printVerdict(
    `director: memory after ten openings: ${(last / second).toFixed(2)} × that after two (limit 1.1; ${shown})`,
    last <= 1.1 * second,
  );
} finally {
  // The browser goes first, because the server's close calls back only once its connections have
  // ended.
  await browser.close();
  await new Promise(resolve => server.httpServer.close(resolve));
  await rm(built, { recursive: true, force: true });
}
