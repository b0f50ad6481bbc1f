/** The library's window with 10,000 items against the same with 100: opening it, and scrolling its longest page. */

import { newPicture } from '@tests/journeys/mediaFiles';
import { button, newProject } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import { compareTimes } from '../measure';
import { startStudio } from '../studio';

/** Past the library's manager, which would announce every single item. */
export const fillLibrary = (count: number, urls: readonly string[]) => `new Promise((resolve, reject) => {
  const urls = ${JSON.stringify(urls)};
  const opening = indexedDB.open('OrvexaDB');
  opening.onerror = reject;
  opening.onsuccess = () => {
    const writing = opening.result.transaction('library', 'readwrite');
    for (let at = 0; at < ${count}; at++) {
      writing.objectStore('library').put({
        id: 'item-' + at, name: '人物 ' + at, pinyinPrefix: 'rw', type: 'image', category: '人物',
        url: urls[at % urls.length], prompt: '黄昏的海边有风吹过，'.repeat(10), timestamp: 1.7e12 + at,
      });
    }
    writing.oncomplete = () => resolve();
  };
})`;

/** From the click to the end of the first frame that holds cards. */
const open = `new Promise(resolve => {
  const start = performance.now();
  document.querySelector('button[aria-label=资产库]').click();
  const look = () => requestAnimationFrame(() => {
    if (!document.querySelector('[role=dialog] li')) return look();
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve(performance.now() - start);
    port2.postMessage(0);
  });
  look();
})`;

/** Down to the end and back, a step in every frame. */
const scroll = `(async () => {
  const list = document.querySelector('[role=dialog] ul').parentElement;
  const way = list.scrollHeight - list.clientHeight;
  if (way < 1000) throw new Error('The list is too short to scroll.');
  const start = performance.now();
  for (let step = -10; step <= 10; step++) {
    list.scrollTop = way * (1 - Math.abs(step) / 10);
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
})()`;

/**
 * Closes the dialog again after each timing and waits until it has left the document. Otherwise
 * the next round's script would find the old cards at once and report far too short a time. The
 * waits for the picture and for the closing are outside the returned time.
 */
async function timeOpening(page: Page): Promise<number> {
  const time = await page.evaluate<number>(open);
  await page.locator('[role=dialog] li img').first().waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  return time;
}

/**
 * Leaves the dialog open with 100 items to a page, the state that the scroll script needs. Waiting
 * for the total first makes sure that the list has taken in the filled items before its page size
 * changes.
 */
async function showLongestPage(page: Page, count: number) {
  await page.evaluate(open);
  await page.getByText(`共 ${count} 项`).waitFor();
  await button({ page }, '每页条数').click();
  await page.getByRole('menuitemradio', { name: '每页 100 项' }).click();
}

export async function measureLibraryWindow(): Promise<void> {
  const { folder, host, browser, stop } = await startStudio();
  try {
    // Twenty pictures serve all items in rotation: item 20 shows the picture of item 0 again.
    const pictures = await Promise.all(
      Array.from({ length: 20 }, (_, at) => newPicture({ folder }, `人物${at}`)),
    );
    const urls = pictures.map(({ url }) => url);
    // Nobody signs in: the record sync would upload the items meanwhile.
    async function openWith(count: number) {
      // A page made straight from the browser has a context of its own, and so its own IndexedDB.
      // In a shared one the 100 items would overwrite the first of the 10,000, since both fills
      // count their ids from item-0. The equal viewports let both pages show the same number of
      // cards.
      const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
      await page.goto(await host.address());
      await newProject({ page }, `${count} 项`);
      await page.evaluate(fillLibrary(count, urls));
      // The direct writes announce nothing, so one event speaks for the whole batch. It has to
      // follow the fill, which resolves when its transaction is complete.
      await page.evaluate(`dispatchEvent(new CustomEvent('orvex_library_changed'))`);
      return page;
    }
    const [large, small] = [await openWith(10_000), await openWith(100)];
    const reference = 'the same with 100';
    await compareTimes({
      name: 'library: opening with 10,000 items',
      reference,
      limit: 2,
      // Both sides open the dialog from a closed state, so these rounds have to be over before the
      // dialogs are left open for scrolling.
      ours: () => timeOpening(large),
      theirs: () => timeOpening(small),
    });
    await showLongestPage(large, 10_000);
    await showLongestPage(small, 100);
    await compareTimes({
      name: 'library: scrolling a page of 100 among 10,000 items',
      reference,
      limit: 1.25,
      rounds: 5,
      // Both lists hold 100 cards by now, so the ratio shows what the other 9,900 items add to a
      // scroll of 21 frames.
      ours: () => large.evaluate<number>(scroll),
      theirs: () => small.evaluate<number>(scroll),
    });
  } finally {
    await stop();
  }
}
