/**
 * A pan across 2,000 different 4K pictures and 200 films in the built studio: the browser's memory at the end against
 * its memory after the first tenth, and the longest time for which the page was held.
 */

import { readFile } from 'node:fs/promises';
import { openProjectWith } from '@tests/journeys/steps';
import type { Browser, Page } from 'playwright';
import { longestTask } from './longestTask';
import { printVerdict } from './measure';
import { grid, makeMediaNodes } from './nodes/project';
import { startStudio } from './studio';

const zoom = 0.3;
const columnsPerStep = 5;
const windowSize = { width: 1400, height: Math.ceil(grid.rows * grid.rowHeight * zoom) + 80 };

/** In megabytes, of all its processes; what they share counts once. */
async function memoryOf(browser: Browser, page: Page): Promise<number> {
  await page.requestGC();
  const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
  let kilobytes = 0;
  for (const { id } of processInfo) {
    const figures = await readFile(`/proc/${id}/smaps_rollup`, 'utf8');
    kilobytes += Number(/^Pss:\s+(\d+)/m.exec(figures)?.[1]);
  }
  return kilobytes / 1024;
}

/** Goes on only when every node of these columns has shown its picture. */
async function pan(page: Page, from: number, to: number) {
  for (let column = from; column < to; column += columnsPerStep) {
    const viewport = { x: 10 - column * grid.columnWidth * zoom, y: 10, zoom };
    await page.evaluate(next => TavrelDeveloper?.document.setViewport(next), viewport);
    const ids = Array.from(
      { length: columnsPerStep * grid.rows },
      (_, at) => `node-${column * grid.rows + at}`,
    );
    await page.waitForFunction(
      ids => ids.every(id => document.querySelector<HTMLImageElement>(`[data-id="${id}"] img`)?.naturalWidth),
      ids,
      { polling: 50 },
    );
  }
}

const { folder, host, browser, stop } = await startStudio();
try {
  const nodes = await makeMediaNodes(folder);
  const page = await browser.newPage({ viewport: windowSize });
  page.setDefaultTimeout(60_000);
  await page.goto(await host.address());
  await openProjectWith({ page, folder }, { nodes, viewport: { x: 10, y: 10, zoom } });

  await pan(page, 0, grid.columns / 10);
  const early = await memoryOf(browser, page);
  await pan(page, grid.columns / 10, grid.columns);
  const late = await memoryOf(browser, page);
  printVerdict(
    `nodes: memory after 2,000 pictures and 200 films: ${(late / early).toFixed(2)} × after the first tenth (limit 1.25; ${late.toFixed(0)} MB, ${early.toFixed(0)} MB)`,
    late / early <= 1.25,
  );

  // A trace takes memory of its own, so it comes last, with nodes that have yet to get their thumbnails.
  await openProjectWith({ page, folder }, { nodes, viewport: { x: 10, y: 10, zoom } });
  await pan(page, 0, columnsPerStep);
  const held = await longestTask(page, () => pan(page, columnsPerStep, grid.columns / 5));
  printVerdict(
    `nodes: longest task while pictures come into view: ${held.toFixed(0)} ms (limit 50)`,
    held <= 50,
  );
} finally {
  await stop();
}
