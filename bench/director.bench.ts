/** A frame of the director desk while the user looks around a large crowd, and what its openings leave in memory. */

import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { node } from '@tests/builders/canvas';
import { button, logIn, openProjectWith } from '@tests/journeys/steps';
import type { Locator, Page } from 'playwright';
import { build, preview } from 'vite';
import { crowd, crowdScene } from './director.scene';
import { measureInTurns, printVerdict } from './measure';
import { memoryOf } from './memory';
import { startStudio } from './studio';

const frames = 30;
const { folder, sandbox, host, browser, stop } = await startStudio();

const desk = node(
  'desk',
  { nodeKind: 'director3d', directorDeskProject: JSON.stringify(crowdScene()) },
  { at: [0, 0], style: { width: 420, height: 320 } },
);

async function openDesk(page: Page): Promise<Locator> {
  await page.evaluate(() =>
    window.dispatchEvent(new CustomEvent('orvex_open_director_desk', { detail: { nodeId: 'desk' } })),
  );
  const canvas = page.getByLabel('3D视口').locator('canvas').first();
  await canvas.waitFor();
  return canvas;
}

/** Turns the view a little in each frame; answers the time of one. */
async function timeOrbit(canvas: Locator): Promise<number> {
  const page = canvas.page();
  await page.bringToFront();
  const { x = 0, y = 0, width = 0 } = (await canvas.boundingBox()) ?? {};
  // The sky: a press on a figure would drag that.
  const start = { x: x + width / 2, y: y + 90 };
  await page.mouse.move(start.x, start.y);
  await page.mouse.down();
  const time = await canvas.evaluate(
    async (element, { start, frames, warmUp }) => {
      let began = 0;
      for (let frame = 1; frame <= warmUp + frames; frame++) {
        const move = {
          clientX: start.x + frame * 4,
          clientY: start.y,
          pointerId: 1,
          buttons: 1,
          bubbles: true,
        };
        element.dispatchEvent(new PointerEvent('pointermove', move));
        await new Promise(requestAnimationFrame);
        if (frame === warmUp) began = performance.now();
      }
      return (performance.now() - began) / frames;
    },
    { start, frames, warmUp: 5 },
  );
  await page.mouse.up();
  return time;
}

const built = await mkdtemp(join(tmpdir(), 'tavrel-director-'));
await build({
  root: join(import.meta.dirname, '..'),
  logLevel: 'error',
  build: {
    target: 'esnext',
    outDir: built,
    emptyOutDir: true,
    rollupOptions: { input: join(import.meta.dirname, 'director.page.html') },
  },
});
const server = await preview({
  build: { outDir: built },
  preview: { port: 0, host: '127.0.0.1' },
  logLevel: 'error',
});

try {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await page.goto(await host.address());
  await logIn({ page, sandbox });
  await openProjectWith({ page, folder }, { nodes: [desk] });
  const ours = await openDesk(page);
  const { width = 0, height = 0 } = (await ours.boundingBox()) ?? {};

  const bare = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  await bare.goto(`${server.resolvedUrls?.local[0]}bench/director.page.html?width=${width}&height=${height}`);
  await bare.locator('body[data-ready]').waitFor();
  const theirs = bare.locator('canvas');

  const turns = await measureInTurns(
    () => timeOrbit(ours),
    () => timeOrbit(theirs),
    5,
  );
  printVerdict(
    `director: a frame while looking around ${crowd.length} figures: ${turns.ratio.toFixed(2)} × bare three.js ` +
      `(limit 1.5; ${turns.ours.toFixed(0)} ms, ${turns.theirs.toFixed(0)} ms)`,
    turns.ratio <= 1.5,
  );
  await bare.close();

  const memory = await memoryOf(browser);
  const session = await page.context().newCDPSession(page);
  async function openings(count: number): Promise<number> {
    for (let opening = 0; opening < count; opening++) {
      await openDesk(page);
      await timeOrbit(page.getByLabel('3D视口').locator('canvas').first());
      await button({ page }, '关闭3D 导演台').click();
    }
    await session.send('HeapProfiler.collectGarbage');
    return memory();
  }
  await button({ page }, '关闭3D 导演台').click();
  const afterTwo = await openings(2);
  const afterTen = await openings(8);
  printVerdict(
    `director: memory after ten openings: ${(afterTen / afterTwo).toFixed(2)} × after two (limit 1.1; ` +
      `${Math.round(afterTen / 2 ** 20)} MB, ${Math.round(afterTwo / 2 ** 20)} MB)`,
    afterTen <= afterTwo * 1.1,
  );
} finally {
  await new Promise(resolve => server.httpServer.close(resolve));
  await stop();
  await rm(built, { recursive: true, force: true });
}
