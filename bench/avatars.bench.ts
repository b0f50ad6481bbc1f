/** The library of digital humans with 500 of them against the asset library with 500 pictures: the same 4K portraits. */

import { link, readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { newPicture } from '@tests/journeys/mediaFiles';
import { button, newProject, openProject } from '@tests/journeys/steps';
import type { Page } from 'playwright';
import { toAssetUrl } from '@/common/assetUrl';
import { fillLibrary } from './library/window';
import { compareTimes } from './measure';
import { startStudio } from './studio';

const count = 500;

const fillAvatars = (urls: readonly string[]) => `new Promise((resolve, reject) => {
  const urls = ${JSON.stringify(urls)};
  const opening = indexedDB.open('OrvexaAvatarDB');
  opening.onerror = reject;
  opening.onsuccess = () => {
    const writing = opening.result.transaction('avatars', 'readwrite');
    urls.forEach((url, at) => {
      const time = 1.7e12 + at;
      writing.objectStore('avatars').put({
        id: 'av_' + at, name: '主播 ' + at, imageUrl: url, voiceId: 'male-qn-qingse',
        createdAt: time, updatedAt: time, originKind: 'image', originUrl: url,
      });
    });
    writing.oncomplete = () => resolve();
  };
})`;

const pageScript = `globalThis.benchCards = {
  /** The cards in view, whether they are list items or articles. */
  inView: () => [...document.querySelectorAll('[role=dialog] :is(li, article)')].filter(card => {
    const { top, bottom, height } = card.getBoundingClientRect();
    const list = card.closest('.cx-modal-body').getBoundingClientRect();
    return height > 50 && bottom > list.top && top < list.bottom;
  }),
  /** Until every card in view shows its picture. */
  async open(show) {
    const start = performance.now();
    show();
    const isShown = card => card.querySelector('img')?.naturalWidth > 0;
    for (;;) {
      await new Promise(requestAnimationFrame);
      if (performance.now() - start > 60_000) throw new Error('The cards show no pictures.');
      const cards = this.inView();
      if (cards.length > 3 && cards.every(isShown)) break;
    }
    await Promise.all(this.inView().map(card => card.querySelector('img').decode()));
    return performance.now() - start;
  },
  /** The same way in both, down and back, a step in every frame. */
  async scroll() {
    const list = [...document.querySelectorAll('[role=dialog] *')]
      .find(({ scrollHeight, clientHeight }) => clientHeight > 200 && scrollHeight > clientHeight + 2500);
    const start = performance.now();
    for (let step = 1; step <= 40; step++) {
      list.scrollTop = 125 * (20 - Math.abs(20 - step));
      await new Promise(requestAnimationFrame);
    }
    return performance.now() - start;
  },
}`;

const openAssets = `benchCards.open(() => document.querySelector('button[aria-label=资产库]').click())`;
const openAvatars = `benchCards.open(() => dispatchEvent(new CustomEvent('orvex_open_avatar_library')))`;

const run = (page: Page, script: string) => async () => {
  await page.bringToFront();
  return page.evaluate<number>(script);
};
const timeOpening = (page: Page, script: string) => async () => {
  const time = await run(page, script)();
  await page.keyboard.press('Escape');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  return time;
};

const { folder, host, browser, stop } = await startStudio();
const pictures = new Map<string, Buffer>();
/** Where portraits lie: each has an address of its own. */
const storage = createServer(({ url = '' }, response) => {
  response.writeHead(200, { 'Content-Type': 'image/jpeg', 'Access-Control-Allow-Origin': '*' });
  response.end(pictures.get(url.replace(/^.*-/, '')));
});
try {
  const files: string[] = [];
  for (let at = 0; at < 20; at++) {
    const wish = { width: 2160, height: 3840, format: 'jpeg' } as const;
    const { path } = await newPicture({ folder }, `portrait${at}`, wish);
    files.push(path);
    pictures.set(`${at}.jpg`, await readFile(path));
  }
  await new Promise<void>(resolve => storage.listen(0, '127.0.0.1', resolve));
  const { port } = storage.address() as AddressInfo;
  const numbers = Array.from({ length: count }, (_, at) => at);
  const webUrls = numbers.map(at => `http://127.0.0.1:${port}/${at}-${at % files.length}.jpg`);
  const fileUrls = await Promise.all(
    numbers.map(async at => {
      const path = `${folder}/media/${at}.jpg`;
      await link(files[at % files.length] ?? '', path);
      return toAssetUrl(path);
    }),
  );

  async function openWith(name: string, fill: string) {
    const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
    await page.addInitScript(pageScript);
    await page.goto(await host.address());
    await newProject({ page }, name);
    await page.evaluate(fill);
    await page.reload();
    await openProject({ page }, name);
    return page;
  }
  const avatars = await openWith('数字人', fillAvatars(webUrls));
  const assets = await openWith('资产库', fillLibrary(count, fileUrls));
  const reference = 'the asset library with 500 such pictures';
  await compareTimes({
    name: 'avatars: opening the library with 500 digital humans',
    reference,
    limit: 1.25,
    ours: timeOpening(avatars, openAvatars),
    theirs: timeOpening(assets, openAssets),
  });
  await run(avatars, openAvatars)();
  await run(assets, openAssets)();
  await button({ page: assets }, '每页条数').click();
  await assets.getByRole('menuitemradio', { name: '每页 100 项' }).click();
  await compareTimes({
    name: 'avatars: scrolling it',
    reference,
    limit: 1.25,
    ours: run(avatars, 'benchCards.scroll()'),
    theirs: run(assets, 'benchCards.scroll()'),
  });
} finally {
  storage.close();
  await stop();
}
