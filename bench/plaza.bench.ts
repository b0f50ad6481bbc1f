/** The plaza's list with 4,800 works loaded against the same with 48: scrolling it, and a change of its columns. */

import { button, logIn } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import { compareTimes } from './measure';
import { startStudio } from './studio';

/** Three of ten are free pictures, which the list shows at first. */
const worksFor = (shown: number) => Math.ceil(shown / 0.3);

const pageScript = `
const nextFrame = () => new Promise(requestAnimationFrame);
const list = () => document.querySelector('[data-scroll-root]');
globalThis.benchPlaza = {
  /** By the button at the list's end: on the way there, the pictures of all works would load too. */
  async load(count) {
    const counts = () => /(\\d+) \\/ (\\d+)/.exec(document.querySelector('[role=dialog]').textContent).slice(1).map(Number);
    for (let [loaded, total] = counts(); loaded < Math.min(count, total); [loaded, total] = counts()) {
      [...list().querySelectorAll('button')].findLast(({ textContent }) => textContent === '加载更多')?.click();
      await nextFrame();
    }
    return counts()[0];
  },
  /** Down and up again, a step in every frame: the 95th percentile of the frames' times. */
  async scroll(from) {
    list().scrollTop = from;
    for (let at = 0; at < 10; at++) await nextFrame();
    const times = [];
    let last = performance.now();
    for (let move = 0; move < 160; move++) {
      list().scrollTop += move < 80 ? 25 : -25;
      await nextFrame();
      const now = performance.now();
      times.push(now - last);
      last = now;
    }
    return times.sort((a, b) => a - b)[Math.floor(0.95 * times.length)];
  },
  /** From the click that opens or closes the categories until the cards have their new width. */
  async changeColumns(from) {
    list().scrollTop = from;
    for (let at = 0; at < 10; at++) await nextFrame();
    const widthOfCard = () => document.querySelector('[data-template-id]').offsetWidth;
    const before = widthOfCard();
    const start = performance.now();
    document.querySelector('[aria-label$="分类"][aria-label]:is([aria-label^=展开], [aria-label^=收起])').click();
    do await nextFrame(); while (widthOfCard() === before);
    await new Promise(resolve => setTimeout(resolve));
    return performance.now() - start;
  },
};`;

async function openPlaza(studio: Awaited<ReturnType<typeof startStudio>>, shown: number): Promise<Page> {
  const { sandbox, host, browser } = studio;
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  page.setDefaultTimeout(120_000);
  await page.addInitScript(pageScript);
  await page.goto(await host.address());
  await logIn({ page, sandbox });
  await button({ page }, '创作广场').click();
  await page.locator('[data-template-id]').first().waitFor();
  const loaded = await page.evaluate<number>(`benchPlaza.load(${shown})`);
  if (loaded < shown) throw new Error(`The plaza shows ${loaded} works, not ${shown}.`);
  return page;
}

const studio = await startStudio();
const fill = (works: number) =>
  fetch(`${studio.sandbox.address}/_sandbox/plaza?works=${works}`, { method: 'POST' });
try {
  // A new sandbox shows some such works already.
  await fill(worksFor(48 - 13));
  const few = await openPlaza(studio, 48);
  await fill(worksFor(4800));
  const many = await openPlaza(studio, 4800);
  const run = (page: Page, name: string, from: number) => async () => {
    await page.bringToFront();
    return page.evaluate<number>(`benchPlaza.${name}(${from})`);
  };
  // Columns change in the middle of either list: at an end fewer cards are there.
  for (const [what, name, fromOfFew] of [
    ['scrolling', 'scroll', 300],
    ['a change of columns', 'changeColumns', 1400],
  ] as const) {
    await compareTimes({
      name: `plaza: ${what} with 4,800 works`,
      reference: 'the same with 48',
      ours: run(many, name, 100_000),
      theirs: run(few, name, fromOfFew),
      limit: 1.25,
      rounds: 9,
    });
  }
} finally {
  await studio.stop();
}
