/*
 * Measures two loads that the models put on the page's main thread: polling 100 video tasks, and
 * preparing ten large reference pictures. A sandbox plays the gateway and stores the pictures, and
 * a Vite server delivers the page module from source. The polling comes first, with the idle page
 * as its baseline; a reload then ends it before the pictures are prepared. Everything started here
 * is stopped at the end, even if a measurement fails.
 */
import { join } from 'node:path';
import { startSandbox } from '@sandbox/server';
import { chromium } from 'playwright';
import sharp from 'sharp';
import { createServer } from 'vite';
import { findChromium } from '../scripts/system-programs.mjs';
import { busyShare } from './busyShare';
import { longestTask } from './longestTask';
import { measureInTurns, median, printVerdict } from './measure';

const root = join(import.meta.dirname, '..');
const roundMs = 5000;

/** A picture as cameras make them: 3840 × 2160, with a grain that fills several megabytes. */
async function photograph(address: string, place: number): Promise<string> {
  // The mean rises with the number, from 100 to 172 for the tenth, so the pictures differ in
  // brightness.
  const noise = { type: 'gaussian' as const, mean: 100 + place * 8, sigma: 25 };
  const image = sharp({ create: { width: 3840, height: 2160, channels: 3, background: '#000', noise } });
  const url = `${address}/storage/bench/${place}.jpg`;
  const body = new Uint8Array(await image.jpeg({ quality: 90 }).toBuffer());
  await fetch(url, { method: 'PUT', headers: { 'content-type': 'image/jpeg' }, body });
  return url;
}

// The tasks must outlive the measurement.
const sandbox = await startSandbox({ taskSeconds: 600 });
/**
 * Port 0 lets the system choose a free one; the real address is read from resolvedUrls.
 */
const server = await createServer({ root, server: { port: 0, host: '127.0.0.1' }, logLevel: 'error' });
await server.listen();
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  // The desktop edition without its host: requests leave from the page itself, which costs it more.
  await page.addInitScript('globalThis.DesktopBridge = {}');
  // Any text that the server has will do as an empty page of its origin.
  await page.goto(`${server.resolvedUrls?.local[0]}package.json`);
  // Repeated imports of one address give the same module until the page reloads, so what one call
  // sets up is there for the next.
  const run = (call: string) => page.evaluate(`import('/bench/models.page.ts').then(page => page.${call})`);

  const idle = await busyShare(page, 3000);
  await run(`pollTasks(${JSON.stringify(sandbox.address)}, 100)`);
  const shares: number[] = [];
  for (let round = 0; round < 3; round++) shares.push(await busyShare(page, roundMs));
  const polling = median(shares);
  printVerdict(
    `models: polling 100 video tasks keeps the main thread ${polling.toFixed(1)} % busy ` +
      `(limit 5 %; the same page without tasks: ${idle.toFixed(1)} %)`,
    polling <= 5,
  );

  // Polling has no end of its own here within the measurement; reloading drops it, so that it
  // doesn't weigh on the tasks timed below.
  await page.reload();
  const pictures = await Promise.all(
    Array.from({ length: 10 }, (_, place) => photograph(sandbox.address, place)),
  );
  // Must come before both preparations: it replaces fetch, so that their asset addresses lead to
  // these pictures.
  await run(`enterStudio(${JSON.stringify(pictures)})`);
  // After one unmeasured run each, three rounds alternate between the two ways. Only the studio's
  // median is held to the limit; the canvas is there for comparison.
  const { ours: studio, theirs: canvas } = await measureInTurns(
    () => longestTask(page, () => run('prepareInStudio()')),
    () => longestTask(page, () => run('prepareOnPage()')),
    3,
  );
  printVerdict(
    `models: preparing ten 4K references holds the page for ${studio.toFixed(0)} ms at most ` +
      `(limit 50 ms; a canvas of the page: ${canvas.toFixed(0)} ms)`,
    studio <= 50,
  );
} finally {
  await browser.close();
  await server.close();
  await sandbox.stop();
}
